import { type KeyboardEvent, useRef } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import type { DragItem } from "./drag/DragManager.ts";
import { useDraggedItem, useDragHandle, useDragItem } from "./drag/useDrag.ts";

/** How far an arrow key moves a border, in pixels. */
const keyStep = 16;

export interface ResizeBorderProps {
  readonly item: Extract<DragItem, { type: "panelGrip" | "splitter" }>;
  /** Whether it stands between things that are side by side. */
  readonly isUpright: boolean;
  readonly label: string;
  /** From 0 to 100, for those who can't see it. */
  readonly value: number;
  readonly className?: string;
  /** Shows how it would be with the border moved by some pixels to the right or down; `undefined`: as it was. */
  readonly onPreview: (offset: number | undefined) => void;
  /** Called when the border is let go. */
  readonly onMoved: (offset: number) => void;
  readonly onDoubleClick?: () => void;
}

/** A border that people move with the pointer or the arrow keys. The layout changes when they let it go. */
export function ResizeBorder({
  item,
  isUpright,
  label,
  value,
  className,
  onPreview,
  onMoved,
  onDoubleClick,
}: ResizeBorderProps) {
  const dragged = useDraggedItem();
  const offset = useRef(0);
  useDragItem(item, {
    onDrag: ({ pointerPosition, initialPointerPosition }) => {
      offset.current = isUpright
        ? pointerPosition.x - initialPointerPosition.x
        : pointerPosition.y - initialPointerPosition.y;
      onPreview(offset.current);
    },
    onDragEnd: (_, { isCancelled }) => {
      onPreview(undefined);
      if (!isCancelled) onMoved(offset.current);
    },
  });
  const moveByKey = (event: KeyboardEvent) => {
    const [back, forth] = isUpright ? ["ArrowLeft", "ArrowRight"] : ["ArrowUp", "ArrowDown"];
    if (event.key !== back && event.key !== forth) return;
    event.preventDefault();
    onMoved(event.key === forth ? keyStep : -keyStep);
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a line between texts can't be moved, this one can
    <div
      role="separator"
      tabIndex={0}
      aria-label={label}
      aria-orientation={isUpright ? "vertical" : "horizontal"}
      aria-valuenow={Math.round(value)}
      className={joinClasses(
        "nz-border",
        dragged?.type === item.type && dragged.id === item.id && "nz-dragged",
        className,
      )}
      onPointerDown={useDragHandle(item)}
      onKeyDown={moveByKey}
      onDoubleClick={onDoubleClick}
    />
  );
}
