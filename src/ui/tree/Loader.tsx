import { type ReactNode, useEffect, useState } from "react";
import { ProgressRadial, type ProgressRadialProps } from "#ui/kit/progress/ProgressRadial.tsx";
import { UiComponents } from "#ui/property/UiComponents.ts";
import "./Loader.css";

export interface LoaderProps {
  readonly loading: boolean;
  readonly noData: boolean;
  readonly spinnerRenderer?: () => ReactNode;
  readonly noDataRenderer?: () => ReactNode;
  readonly children: ReactNode;
}

/** Shows what there is, or that it is being loaded, or that there is nothing. */
export function Loader({ loading, noData, spinnerRenderer, noDataRenderer, children }: LoaderProps) {
  const { translate } = UiComponents.useTranslation();
  if (loading)
    return spinnerRenderer ? (
      spinnerRenderer()
    ) : (
      <div className="components-controlledTree-loader">
        <DelayedSpinner size="large" />
      </div>
    );
  if (!noData) return children;
  return noDataRenderer ? (
    noDataRenderer()
  ) : (
    <div className="components-controlledTree-loader">
      <p className="components-controlledTree-errorMessage">{translate("general.noData")}</p>
    </div>
  );
}

export interface DelayedSpinnerProps {
  /** Milliseconds after `loadStart` from which on it is seen. */
  readonly delay?: number;
  readonly loadStart?: Date;
  readonly size?: ProgressRadialProps["size"];
}

/** A spinner for what mostly takes no longer than anybody could see. */
export function DelayedSpinner({ delay = 500, loadStart, size = "large" }: DelayedSpinnerProps) {
  const [mountTime] = useState(Date.now);
  const start = loadStart?.getTime() ?? mountTime;
  const [now, setNow] = useState(mountTime);
  const rest = start + delay - now;
  useEffect(() => {
    if (rest <= 0) return;
    const timer = setTimeout(() => setNow(start + delay), rest);
    return () => clearTimeout(timer);
  }, [rest, start, delay]);
  return rest <= 0 && <ProgressRadial data-testid="components-delayed-spinner" indeterminate size={size} />;
}
