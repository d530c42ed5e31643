import { text } from "#features/provisioning/provisioningTexts.ts";
import { Alert } from "#ui/kit/frame/Alert.tsx";

export interface DaxelCreationAlertProps {
  /** Names the failed request in the logs of the service. */
  readonly traceId?: string;
  /** Whether another project is in the way. */
  readonly conflict: boolean;
}

/** Says that a project couldn't be made, and why. */
export function DaxelCreationAlert({ traceId = "-", conflict }: DaxelCreationAlertProps) {
  return (
    <Alert type="negative">
      {conflict ? (
        text("register.createDaxelConflictError")
      ) : (
        <>
          <div>{text("register.createDaxelError.line1")}</div>
          <div>{text("register.createDaxelError.line2")}</div>
        </>
      )}
      <div aria-hidden="true" className="zpv-hint">
        {text("register.createDaxelError.traceId", { traceId })}
      </div>
    </Alert>
  );
}
