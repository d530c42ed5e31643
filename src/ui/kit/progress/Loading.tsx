import type { CSSProperties, ReactNode } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useDelayed } from "#ui/kit/foundation/lifecycleHooks.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { clampPercent } from "./clampPercent.ts";
import { ProgressRadial, type ProgressRadialProps } from "./ProgressRadial.tsx";
import "./Loading.css";

interface StyleProps {
  readonly className?: string;
  readonly style?: CSSProperties;
}

export interface LoadingBarProps extends StyleProps {
  readonly percent: number;
  readonly showPercentage?: boolean;
  /** In pixels. */
  readonly barHeight?: number;
}

/** A bar that fills, with the percentage beside it on demand. */
export function LoadingBar({ percent, showPercentage, barHeight = 4, className, style }: LoadingBarProps) {
  const shown = clampPercent(percent);
  const { translate } = useTranslation();
  return (
    <div className={joinClasses("core-lb", className)} style={style}>
      <div
        className="lb-container"
        style={{ height: barHeight }}
        role="progressbar"
        aria-label={translate("general.progress")}
        aria-valuenow={shown}
      >
        <div className="fill" style={{ width: `${shown}%` }} />
      </div>
      {showPercentage && <span className="percent">{shown}%</span>}
    </div>
  );
}

export interface LoadingSpinnerProps extends ProgressRadialProps {
  readonly message?: string;
  readonly messageOnTop?: boolean;
}

/** A turning ring with a message above or below. */
export function LoadingSpinner({ message, messageOnTop = false, ...ring }: LoadingSpinnerProps) {
  return (
    <div className="core-ls">
      {message && messageOnTop && <span className="ls-message-top">{message}</span>}
      <ProgressRadial {...ring} indeterminate />
      {message && !messageOnTop && <span className="ls-message-bottom">{message}</span>}
    </div>
  );
}

export interface LoadingIndicatorProps extends Omit<ProgressRadialProps, "children"> {
  readonly loadingMessage?: ReactNode;
  /** Milliseconds that pass before it shows: what is done by then needs none. */
  readonly showAfter?: number;
}

/** A ring with a message that screen readers announce. */
export function LoadingIndicator({ loadingMessage, showAfter = 0, className, style, ...ring }: LoadingIndicatorProps) {
  const isDue = useDelayed(true, { delay: showAfter });
  return (
    <div role="status" className={joinClasses("core-ls", className)} style={style}>
      {isDue && (
        <>
          <ProgressRadial {...ring} />
          {loadingMessage}
        </>
      )}
    </div>
  );
}

/** Covers the nearest element around that has a position, while its content is being loaded. */
export function LoadingOverlay({ className, ...indicator }: LoadingIndicatorProps) {
  return <LoadingIndicator size="large" {...indicator} className={joinClasses("dxu-loading-overlay", className)} />;
}

export interface LoadingStatusProps extends StyleProps {
  readonly message?: string;
  readonly percent?: number;
}

/** A line that tells what is being done, and how far it is. */
export function LoadingStatus({ message = "", percent = 0, className, style }: LoadingStatusProps) {
  return (
    <div className={joinClasses("loading-status-container", className)} style={style}>
      <span className="loading-status-message">{message}</span>
      <span className="loading-status-percent">{clampPercent(percent)}%</span>
    </div>
  );
}
