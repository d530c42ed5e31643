import * as v from "valibot";
import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import { VarnixsErrorImpl } from "#clients/models/VarnixsError.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { Logger } from "#core/logging/Logger.ts";
import { getCloudClients } from "#product/account/cloudClients.ts";
import { trackInternalAnalyticsEvent } from "#product/logging/trackInternalAnalyticsEvent.ts";
import { renameOpenModel } from "./openBriefcase.ts";
import { VARNIX_DESCRIPTION_MAX_LENGTH } from "./VARNIX_DESCRIPTION_MAX_LENGTH.ts";

export interface VarnixUpdateProps {
  readonly name: string;
  readonly description: string;
}

/** What is wrong with values that people have typed. */
export interface ValidationIssue {
  readonly message: string;
  /** The member that is wrong; none when it is the whole. */
  readonly target?: string;
}

/** Values that can't be saved as they are. */
export class ValidationError extends Error {
  readonly issues: readonly ValidationIssue[];

  constructor(issues: readonly ValidationIssue[]) {
    super(issues.map(({ message }) => message).join(" "));
    this.issues = issues;
  }
}

/** Checks the values of a form, and returns them without blanks at their ends. Throws a `ValidationError`. */
export function checkVarnixProps(
  values: VarnixUpdateProps,
  translate: (key: `editVarnix.${"nameRequired" | "descriptionTooLong"}`, options?: { readonly max: number }) => string,
): VarnixUpdateProps {
  const max = VARNIX_DESCRIPTION_MAX_LENGTH;
  // Made again each time: the messages are in the language of the moment.
  const schema = v.object({
    name: v.pipe(v.string(), v.trim(), v.minLength(1, translate("editVarnix.nameRequired"))),
    description: v.pipe(v.string(), v.trim(), v.maxLength(max, translate("editVarnix.descriptionTooLong", { max }))),
  });
  const { success, output, issues } = v.safeParse(schema, values);
  if (success) return output;
  throw new ValidationError(
    issues.map((issue) => ({ message: issue.message, target: v.getDotPath(issue) ?? undefined })),
  );
}

/** Gives a shared model another name or description. What the hub refuses is thrown as a `ValidationError`. */
export async function updateVarnix(varnixId: string, varnixProperties: VarnixUpdateProps): Promise<VarnixRecord> {
  Logger.logInfo(LogCategory.Frontend, `Updating Varnix ${varnixId}`, { varnixId, varnixProperties });
  const { hub } = expectDefined(getCloudClients(), "This build has no cloud services");
  const track = (status: "success" | "failure", daxelId = "") =>
    trackInternalAnalyticsEvent({ event_name: "Varnix edited", varnix_id: varnixId, daxel_id: daxelId, status });
  try {
    const varnix = await hub.varnixs.update({ varnixId, varnixProperties });
    track("success", varnix.daxelId);
    renameOpenModel(varnix);
    return varnix;
  } catch (error) {
    track("failure");
    if (!(error instanceof VarnixsErrorImpl) || error.originalError) throw error;
    Logger.logInfo(LogCategory.Frontend, "Normalizing Varnixs API error", { code: error.code, message: error.message });
    throw new ValidationError(error.details?.length ? error.details : [{ message: error.message }]);
  }
}
