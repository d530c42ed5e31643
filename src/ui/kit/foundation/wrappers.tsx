import { type ComponentType, memo, useEffect, useRef } from "react";
import { Timer } from "./Timer.ts";

export interface WithIsPressedProps {
  readonly isPressed?: boolean;
  readonly onIsPressedChange?: (isPressed: boolean) => void;
}

/** Makes a component that reports when it is pressed, and when no longer. Its owner keeps the state. */
export function withIsPressed<Props extends object>(Component: ComponentType<Props>) {
  return memo(function WithIsPressed({ isPressed = false, onIsPressedChange, ...props }: Props & WithIsPressedProps) {
    const report = (next: boolean) => () => {
      if (next !== isPressed) onIsPressedChange?.(next);
    };
    return (
      // biome-ignore lint/a11y/noStaticElementInteractions: it only listens to the events of the component inside
      <div
        className="withispressed-wrapper"
        onMouseDown={report(true)}
        onTouchStart={report(true)}
        onMouseUp={report(false)}
        onTouchEnd={report(false)}
        onMouseLeave={report(false)}
      >
        <Component {...(props as unknown as Props)} />
      </div>
    );
  });
}

export interface WithTimeoutProps {
  /** In milliseconds. */
  readonly timeout: number;
  readonly onTimeout?: () => void;
}

/** Makes a component that calls back some time after it came, and again some time after the next update. */
export function withTimeout<Props extends object>(Component: ComponentType<Props>) {
  return memo(function WithTimeout({ timeout, onTimeout, ...props }: Props & WithTimeoutProps) {
    const timer = useRef<Timer>(undefined);
    timer.current ??= new Timer(0);
    const latestOnTimeout = useRef(onTimeout);
    latestOnTimeout.current = onTimeout;
    useEffect(() => {
      const { current } = timer;
      if (!current || current.isRunning) return;
      current.delay = timeout;
      current.setOnExecute(() => latestOnTimeout.current?.());
      current.start();
    });
    useEffect(() => () => timer.current?.stop(), []);
    return <Component {...(props as unknown as Props)} />;
  });
}
