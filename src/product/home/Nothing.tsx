import type { ReactNode } from "react";
import { NonIdealState } from "#ui/kit/frame/Alert.tsx";
import "./Nothing.css";

export interface NothingProps {
  /** Whether something has failed, rather than being empty. */
  readonly isFailure?: boolean;
  readonly heading: string;
  readonly description?: string;
  /** What people can do about it. */
  readonly actions?: ReactNode;
}

/** Stands where a list would be: says why there is none, and what to do next. */
export function Nothing({ isFailure, heading, description, actions }: NothingProps) {
  return (
    <NonIdealState
      role={isFailure ? "alert" : undefined}
      className="nothing"
      svg={
        <svg viewBox="0 14 160 112" aria-hidden="true">
          <path d="M80 52 150 87 80 122 10 87Z" opacity=".55" />
          <path d="M57 63.5 127 98.5M33 75.5 103 110.5M103 63.5 33 98.5M127 75.5 57 110.5" opacity=".3" />
          <path d="M80 22 112 38V71L80 87 48 71V38Z" strokeDasharray="3 3" />
          {isFailure ? (
            <path className="wrong" d="M80 44V60M80 66.5V67" />
          ) : (
            <path d="M48 38 80 54 112 38M80 54V87" strokeDasharray="3 3" />
          )}
        </svg>
      }
      heading={<h3>{heading}</h3>}
      description={description}
      actions={actions}
    />
  );
}
