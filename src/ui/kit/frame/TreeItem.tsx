import {
  type ComponentPropsWithRef,
  createContext,
  isValidElement,
  type ReactElement,
  type ReactNode,
  type RefObject,
  startTransition,
  useContext,
  useEffect,
  useRef,
  useState,
} from "react";
import { Icon } from "#ui/kit/icons/Icon.tsx";
import { useOwnWindow } from "#ui/kit/theme/useOwnWindow.ts";

export interface TreeItemContextValue {
  /** The address of a drawing, or the drawing itself. */
  readonly icon?: string | ReactElement;
  /** Drawn in the icon's place when there is none. */
  readonly decorations?: ReactNode;
  readonly decorationId?: string;
}
export const TreeItemContext = createContext<TreeItemContextValue>({});

/** Draws what stands before the label of a tree item. */
export function TreeItemDecoration(attributes: ComponentPropsWithRef<"span">) {
  const { icon, decorations, decorationId } = useContext(TreeItemContext);
  const shared = { ...attributes, id: decorationId, className: "✨TreeItemDecoration" };
  if (typeof icon === "string") return <Icon {...shared} href={icon} />;
  if (isValidElement(icon)) return <Icon {...shared}>{icon}</Icon>;
  return decorations ? <span {...shared}>{decorations}</span> : null;
}

/** Returns a reference for a tree item, and whether its actions are drawn: from when it first comes into view. */
export function useRenderActions<T extends Element>(): readonly [ref: RefObject<T | null>, isWanted: boolean] {
  const view = useOwnWindow();
  const item = useRef<T>(null);
  const [isWanted, setWanted] = useState(false);
  useEffect(() => {
    if (isWanted || !item.current) return;
    const observer = new view.IntersectionObserver((entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) startTransition(() => setWanted(true));
    });
    observer.observe(item.current);
    return () => observer.disconnect();
  }, [isWanted, view]);
  return [item, isWanted];
}
