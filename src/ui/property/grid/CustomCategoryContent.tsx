import { type ComponentType, useLayoutEffect, useRef } from "react";
import type { PropertyCategoryRendererProps } from "./PropertyCategoryRendererManager.ts";

export interface CustomCategoryContentProps extends PropertyCategoryRendererProps {
  readonly renderer: ComponentType<PropertyCategoryRendererProps>;
}

/** What an app draws in a category. It tells the grid how high it is. */
export function CustomCategoryContent({ renderer: Renderer, ...props }: CustomCategoryContentProps) {
  const element = useRef<HTMLDivElement>(null);
  const { onHeightChanged, gridContext } = props;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another orientation may need another height
  useLayoutEffect(() => {
    if (element.current) onHeightChanged(element.current.getBoundingClientRect().height);
  }, [onHeightChanged, gridContext.orientation]);
  return (
    <div ref={element}>
      <Renderer {...props} />
    </div>
  );
}
