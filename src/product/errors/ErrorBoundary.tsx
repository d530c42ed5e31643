import { Component, type ReactNode } from "react";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { ErrorPage } from "./ErrorPage.tsx";

export interface ErrorBoundaryProps {
  /** Once it is another one, children that have failed are drawn again. */
  readonly resetKey?: unknown;
  readonly children?: ReactNode;
}

interface ErrorBoundaryState {
  readonly failure?: { readonly error: unknown };
}

/** Shows an error page instead of children that fail while they are drawn. Closing it draws them again. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state: ErrorBoundaryState = {};

  static getDerivedStateFromError(error: unknown): ErrorBoundaryState {
    return { failure: { error } };
  }

  override componentDidCatch(error: unknown): void {
    const message = `ErrorBoundary caught an error: ${CorvaneError.getErrorMessage(error)}`;
    Logger.logError(LogCategory.Frontend, message, () => CorvaneError.getErrorProps(error));
  }

  override componentDidUpdate({ resetKey }: ErrorBoundaryProps): void {
    if (this.state.failure && resetKey !== this.props.resetKey) this.retry();
  }

  override render(): ReactNode {
    const { failure } = this.state;
    return failure ? <ErrorPage error={failure.error} onClose={this.retry} /> : this.props.children;
  }

  private readonly retry = (): void => this.setState({ failure: undefined });
}
