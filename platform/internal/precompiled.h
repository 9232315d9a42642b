// What the sources of the platform layer include of Qt, compiled once.
#pragma once

#include <QApplication>
#include <QImage>
#include <QKeyEvent>
#include <QPainter>
#include <QPointer>
#include <QStyleOption>
#include <QTimer>
#include <QWidget>

#include "platform/precompiled.h"
