import { text, textAbout } from "#features/provisioning/provisioningTexts.ts";
import { Alert } from "#ui/kit/frame/Alert.tsx";

export interface DaxelCreationAlertProps {
  /** Names the failed request in the logs of the service. */
  readonly traceId?: string;
  /** Whether another project is in the way. */
  readonly conflict: boolean;
  /** What was to be made; a project unless given. */
  readonly subClass?: string;
}

/** Says that a project couldn't be made, and why. */
export function DaxelCreationAlert({ traceId = "-", conflict, subClass }: DaxelCreationAlertProps) {
  return (
    <Alert type="negative">
      {conflict ? (
        text("register.createDaxelConflictError")
      ) : (
        <>
          <div>{textAbout(subClass, "register.createDaxelError.line1")}</div>
          <div>{text("register.createDaxelError.line2")}</div>
        </>
      )}
      <div aria-hidden="true" className="zpv-hint">
        {text("register.createDaxelError.traceId", { traceId })}
      </div>
    </Alert>
  );
}
