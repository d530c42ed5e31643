import { type ReactNode, useEffect, useState } from "react";
import { ProgressRadial } from "#ui/kit/progress/ProgressRadial.tsx";

export interface DelayedLoaderRendererProps {
  readonly shouldRenderLoader: boolean;
  readonly children?: ReactNode;
}

/** How long a load takes before the spinner shows, in milliseconds. */
const spinnerDelay = 250;

/**
 * Shows a spinner in place of its children, but not for a load that is over soon. They stay below it, with the focus and what
 * people have scrolled.
 */
export function DelayedLoaderRenderer({ shouldRenderLoader, children }: DelayedLoaderRendererProps) {
  const [isLate, setLate] = useState(shouldRenderLoader);
  useEffect(() => {
    if (!shouldRenderLoader) return setLate(false);
    const timer = setTimeout(() => setLate(true), spinnerDelay);
    return () => clearTimeout(timer);
  }, [shouldRenderLoader]);
  const isLoading = shouldRenderLoader && isLate;
  return (
    <div className="components-delayed-loader" aria-busy={isLoading}>
      {children}
      {isLoading && (
        <div className="components-virtualized-property-grid-loader">
          <ProgressRadial size="large" indeterminate />
        </div>
      )}
    </div>
  );
}
