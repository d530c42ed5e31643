import { type ReactNode, useRef } from "react";
import { useLayoutResizeObserver } from "./useLayoutResizeObserver.ts";

export interface ResizableContainerObserverProps {
  readonly onResize: (width: number, height: number) => void;
  readonly children?: ReactNode;
}

/** Reports the size of the element that it stands in, or of its own that then holds the children. */
export function ResizableContainerObserver({ onResize, children }: ResizableContainerObserverProps) {
  const own = useRef<HTMLDivElement>(null);
  const hasChildren = children !== undefined && children !== null;
  useLayoutResizeObserver(() => (hasChildren ? own.current : (own.current?.parentElement ?? null)), onResize);
  return (
    <div
      ref={own}
      className="uicore-resizable-container"
      style={hasChildren ? { width: "100%", height: "100%" } : { display: "none" }}
    >
      {children}
    </div>
  );
}
