import type { ComponentPropsWithRef } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { LoadingOverlay } from "#ui/kit/progress/Loading.tsx";
import { ProgressLinear } from "#ui/kit/progress/ProgressBar.tsx";
import "./Header.css";

export interface BodyProps extends ComponentPropsWithRef<"div"> {
  /** Covers the content until it is there. */
  readonly isLoading?: boolean;
  /** Shows above the content that it will change. People can use it meanwhile. */
  readonly isNonBlockingLoading?: boolean;
}

/** The content of a panel below its `Header`. */
export function Body({ isLoading, isNonBlockingLoading, className, ...attributes }: BodyProps) {
  return (
    <div className="uifw-widget-body">
      {isLoading && <LoadingOverlay />}
      {isNonBlockingLoading && !isLoading && <ProgressLinear />}
      <div {...attributes} className={joinClasses("uifw-body-content", className)} />
    </div>
  );
}
