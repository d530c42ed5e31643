import { Component, type ReactNode } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";

export interface FailureGuardProps {
  /** Shown instead of children that fail while they are drawn. */
  readonly fallback: ReactNode | ((error: unknown) => ReactNode);
  /** Once it is another one, children that have failed are tried again. */
  readonly resetKey?: unknown;
  readonly children?: ReactNode;
}

interface FailureGuardState {
  readonly failure?: { readonly error: unknown };
}

/** Shows a failure of its children in their place, so that the parts around them go on. */
export class FailureGuard extends Component<FailureGuardProps, FailureGuardState> {
  override state: FailureGuardState = {};

  static getDerivedStateFromError(error: unknown): FailureGuardState {
    return { failure: { error } };
  }

  override componentDidCatch(error: unknown): void {
    UnexpectedErrors.handle(error);
  }

  override componentDidUpdate({ resetKey }: FailureGuardProps): void {
    if (this.state.failure && resetKey !== this.props.resetKey) this.setState({ failure: undefined });
  }

  override render(): ReactNode {
    const { children, fallback } = this.props;
    const { failure } = this.state;
    if (!failure) return children;
    return typeof fallback === "function" ? fallback(failure.error) : fallback;
  }
}
