/*
 * Has the hub make an empty model and turns its refusals into errors that a form can show. Both
 * outcomes are tracked before the caller hears of them.
 */
import type { NewVarnixRecord, VarnixRecord } from "#clients/models/hubRecords.ts";
import { VarnixsErrorImpl } from "#clients/models/VarnixsError.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { getCloudClients } from "#product/account/cloudClients.ts";
import { trackInternalAnalyticsEvent } from "#product/logging/trackInternalAnalyticsEvent.ts";
import { ValidationError } from "#product/models/updateVarnix.ts";

const text = (key: string) => DaxelLumaroLocalization.translate(`Home:${key}`);

/** Makes a model without elements in a project. What the hub refuses is thrown as a `ValidationError`. */
export async function createEmptyVarnix(props: Omit<NewVarnixRecord, "creationMode">): Promise<VarnixRecord> {
  const { hub } = expectDefined(getCloudClients(), "This build has no cloud services");
  // Without this mode, the hub ignores the coordinate system.
  const mode = props.geographicCoordinateSystem && { creationMode: "empty" };
  const track = (status: "success" | "failure", id = "") =>
    trackInternalAnalyticsEvent({ event_name: "Varnix created", varnix_id: id, daxel_id: props.daxelId, status });
  try {
    // `mode` is spread last and adds nothing when there is no coordinate system.
    const varnix = await hub.varnixs.createEmpty({ varnixProperties: { ...props, ...mode } });
    track("success", varnix.id);
    return varnix;
  } catch (error) {
    // No id exists here, so the event carries the default one.
    track("failure");
    // Errors that don't come from the hub, or that wrap another error, pass through unchanged, so
    // they don't look like mistakes in the form.
    if (!(error instanceof VarnixsErrorImpl) || error.originalError) throw error;
    // A conflict is tied to the name, which lets the form mark that member.
    if (error.statusCode === 409)
      throw new ValidationError([{ target: "name", message: text("createVarnix.errors.nameTaken") }]);
    // An empty list of details counts as none; the hub's general message then stands in.
    throw new ValidationError(error.details?.length ? error.details : [{ message: error.message }]);
  }
}
