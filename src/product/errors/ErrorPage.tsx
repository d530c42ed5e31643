/*
 * Draws an error as a full message with an icon, texts, details and perhaps a button to close it.
 * The error decides the variant: where a service has asked for a pause, it is shown as a warning
 * with advice to retry, otherwise as an error with the caller's texts or the standard ones. The
 * texts have English fallbacks, since the page may be needed before any are loaded.
 */
import { RATE_LIMIT_ERROR_CODE } from "#clients/projects/CorvaneApi.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type english from "#locales/en/Workspace.json";
import { describeFailure } from "#product/logging/reportFailure.ts";
import { text } from "#product/texts.ts";
import type { TextKey } from "#ui/kit/foundation/PackageTexts.ts";
import { NonIdealState } from "#ui/kit/frame/Alert.tsx";
import { Icon } from "#ui/kit/icons/Icon.tsx";
import { SvgStatusError, SvgStatusWarning } from "#ui/kit/icons/icons.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import "./ErrorPage.css";

export interface ErrorPageProps {
  /**
   * `undefined` leaves the details out; any other value, even `null`, is described.
   */
  readonly error?: unknown;
  readonly heading?: string;
  readonly description?: string;
  /** "recoverable" for what goes away by itself. */
  readonly variant?: "default" | "recoverable";
  /**
   * Without it there is no button.
   */
  readonly onClose?: () => void;
}

/** Says what went wrong, in place of what would be there. */
export function ErrorPage(props: ErrorPageProps) {
  const { error, heading, description, variant, onClose } = getErrorPageProps(props);
  const isRecoverable = variant === "recoverable";
  return (
    <NonIdealState
      role="alert"
      className="errorPage"
      svg={
        <Icon size="large" fill={isRecoverable ? "warning" : "negative"}>
          {isRecoverable ? <SvgStatusWarning /> : <SvgStatusError />}
        </Icon>
      }
      heading={<h2>{heading}</h2>}
      description={
        <>
          <p>{description}</p>
          {error !== undefined && <pre>{describeFailure(error)}</pre>}
        </>
      }
      actions={
        onClose && (
          <Button styleType="high-visibility" autoFocus onClick={onClose}>
            {translate("close", "Close")}
          </Button>
        )
      }
    />
  );
}

/** Adds the texts that are missing. Those of errors that go away by themselves replace all others. */
export function getErrorPageProps<T extends ErrorPageProps>(props: T): T & ErrorPageProps {
  // The spread comes first, so the fixed texts below win over a heading or description from the
  // caller.
  if (isRecoverableError(props.error))
    return {
      ...props,
      variant: "recoverable",
      heading: translate("recoverable.heading", "Please try again."),
      description: translate(
        "recoverable.description",
        "This issue looks temporary. Close this screen and retry your action.",
      ),
    };
  // The variant follows from the error alone, and one that the caller passes is replaced. `??`
  // keeps an empty heading as it is.
  return {
    ...props,
    variant: "default",
    heading: props.heading ?? translate("heading", "Error during startup."),
    description: props.description ?? translate("description", "An error occurred during the last operation."),
  };
}

const tooManyRequests = 429;

/** Whether a service has only asked for a pause. */
export function isRecoverableError(error: unknown): boolean {
  // Errors of other classes never count, even if they carry a status of 429.
  if (!(error instanceof CorvaneError)) return false;
  // The cast checks nothing, so `code` is tested for being a string before it is used as one.
  const { status, code } = (CorvaneError.getErrorMetadata(error) ?? {}) as { status?: unknown; code?: unknown };
  // Either sign is enough. Lower case lets "RateLimitExceeded" match, and needs the constant to be
  // in lower case too.
  return status === tooManyRequests || (typeof code === "string" && code.toLowerCase() === RATE_LIMIT_ERROR_CODE);
}

/** The page may have failed before its texts were there. */
function translate(key: TextKey<typeof english.errorBoundary>, defaultValue: string): string {
  try {
    return text(`errorBoundary.${key}`, { defaultValue });
  } catch {
    // `text` may throw while no texts are loaded. An error page that fails itself would hide the
    // error it should show.
    return defaultValue;
  }
}
