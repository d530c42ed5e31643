/*
 * Connects the change events of a model to its page: each listener sends the name of a
 * notification together with the value as it is after the change. Values that are objects with a
 * form of their own are sent as JSON.
 */
import { pageConnection } from "#backend/state/pageConnection.ts";
import type { VarnixDb } from "./VarnixDb.ts";

/** Tells the page about each change of what holds for the model as a whole, with the new value. */
export function forwardModelChanges(db: VarnixDb): void {
  // The value is read when the event is raised, not when the listener is added, so the page gets
  // the current one.
  const forward = (methodName: string, getValue: () => unknown) => () =>
    pageConnection.notifyTxns(db, methodName, getValue());
  db.onNameChanged.addListener(forward("notifyVarnixNameChanged", () => db.name));
  db.onRootSubjectChanged.addListener(forward("notifyRootSubjectChanged", () => db.rootSubject));
  db.onProjectExtentsChanged.addListener(forward("notifyProjectExtentsChanged", () => db.projectExtents.toJSON()));
  db.onGlobalOriginChanged.addListener(forward("notifyGlobalOriginChanged", () => db.globalOrigin.toJSON()));
  // A model may have no location on the globe; then undefined is sent.
  db.onEcefLocationChanged.addListener(forward("notifyEcefLocationChanged", () => db.ecefLocation?.toJSON()));
  db.onGeographicCoordinateSystemChanged.addListener(
    forward("notifyGeographicCoordinateSystemChanged", () => db.geographicCoordinateSystem?.toJSON()),
  );
}
