/*
 * Icons for the fields of the status bar, and the table that the list of tool instructions uses to
 * turn an image number into a picture. They are made once, when the module loads, so each stays
 * the same component from render to render. The table's type asks for an entry for every image, so
 * a new one without a picture fails the type check.
 */
import { Hand, Keyboard, Magnet, MessageSquare, Mouse, MousePointerClick, Move, Pointer, ZoomIn } from "lucide-react";
import { ToolAssistanceImage } from "#frontend/services/ToolAssistance.ts";
import { createLineIcon, type IconComponent } from "#ui/kit/icons/createIcon.tsx";
import { SvgCursor, SvgMouseClickLeft, SvgMouseClickRight, SvgMouseClickWheel } from "#ui/kit/icons/icons.tsx";

export const SvgMessages = createLineIcon(MessageSquare);
export const SvgSnap = createLineIcon(Magnet);

/**
 * Shared by single and double taps, which therefore look alike; the text of the instruction has to
 * tell them apart.
 */
const SvgTap = createLineIcon(Pointer);
/**
 * Stands for tapping and for dragging with two fingers.
 */
const SvgHand = createLineIcon(Hand);

/** What people do with mouse, keyboard or fingers. */
export const instructionIcons: Readonly<Record<ToolAssistanceImage, IconComponent>> = {
  [ToolAssistanceImage.Keyboard]: createLineIcon(Keyboard),
  [ToolAssistanceImage.AcceptPoint]: createLineIcon(MousePointerClick),
  [ToolAssistanceImage.CursorClick]: SvgCursor,
  [ToolAssistanceImage.LeftClick]: SvgMouseClickLeft,
  [ToolAssistanceImage.RightClick]: SvgMouseClickRight,
  [ToolAssistanceImage.LeftClickDrag]: SvgMouseClickLeft,
  [ToolAssistanceImage.RightClickDrag]: SvgMouseClickRight,
  [ToolAssistanceImage.MouseWheel]: createLineIcon(Mouse),
  [ToolAssistanceImage.MouseWheelClickDrag]: SvgMouseClickWheel,
  [ToolAssistanceImage.OneTouchTap]: SvgTap,
  [ToolAssistanceImage.OneTouchDoubleTap]: SvgTap,
  [ToolAssistanceImage.OneTouchDrag]: createLineIcon(Move),
  [ToolAssistanceImage.TwoTouchTap]: SvgHand,
  [ToolAssistanceImage.TwoTouchDrag]: SvgHand,
  [ToolAssistanceImage.TwoTouchPinch]: createLineIcon(ZoomIn),
};
