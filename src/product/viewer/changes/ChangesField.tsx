/*
 * Sums up the exchange of a shared model in the status bar and opens the dialog for it. The active
 * connection leads to a ModelChanges object, which is made once per connection and kept outside
 * the components, so that each status bar finds the same one. Its store drives the summary and the
 * dialog alike. Closing the connection ends the object, whereas unmounting the field doesn't.
 */
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { isShared } from "#product/models/openBriefcase.ts";
import { StatusBarIndicator } from "#ui/bars/statusBar/StatusBarField.tsx";
import { ProgressRadial } from "#ui/kit/progress/ProgressRadial.tsx";
import { useActiveVarnixConnection } from "#ui/stage/state/activeModel.ts";
import { ChangesDialog } from "./ChangesDialog.tsx";
import { SvgAllSent, SvgGet, SvgSend } from "./icons.tsx";
import { type ChangesState, ModelChanges } from "./ModelChanges.ts";
import { text } from "./texts.ts";

/** Screens have a status bar each: what is sent or fetched goes on when people go to another one. */
const changesOfModels = new WeakMap<BriefcaseConnection, ModelChanges>();

/** Says what others don't have yet of a shared model, and the other way round. It opens the way to exchange that. */
export function ChangesField() {
  const connection = useActiveVarnixConnection();
  const [changes, setChanges] = useState<ModelChanges>();
  // An effect and not part of rendering, because a new ModelChanges object starts a timer,
  // listeners and requests at once.
  useEffect(() => {
    const canShare = connection instanceof BriefcaseConnection && isShared(connection);
    // Undefined makes the field disappear, for instance when a model that isn't shared becomes
    // active.
    setChanges(canShare ? followChanges(connection) : undefined);
  }, [connection]);
  return changes && <Field changes={changes} />;
}

function followChanges(connection: BriefcaseConnection): ModelChanges {
  // A second object for the same connection would double the checks and know nothing of an
  // exchange that is already running.
  const known = changesOfModels.get(connection);
  if (known) return known;
  const changes = new ModelChanges(connection);
  changesOfModels.set(connection, changes);
  // Tied to the connection and not to a component, so work goes on while no field is mounted. The
  // timer and listeners end here.
  connection.onClose.addOnce(() => changes[Symbol.dispose]());
  return changes;
}

function Field({ changes }: { readonly changes: ModelChanges }) {
  const state = useStore(changes.store);
  return (
    <StatusBarIndicator popup={<ChangesDialog changes={changes} />}>
      <Summary {...state} />
    </StatusBarIndicator>
  );
}

function Summary({ local, newer, activity }: ChangesState) {
  // The order of the cases is their rank: a running exchange hides the counts, and one's own
  // changes come before those of others.
  if (activity) {
    const { loaded = 0, total = 0 } = activity.progress ?? {};
    // Rounded down, so that 100 appears only when all has come: 199 of 200 gives 99. Without a
    // total there is no percentage.
    const percent = total > 0 ? Math.floor((100 * loaded) / total) : undefined;
    return (
      <>
        <ProgressRadial size="x-small" value={percent} />
        {text(`field.${activity.kind}`)}
      </>
    );
  }
  // Newer versions are added as an icon and a bare number here, to keep the field short. The label
  // of the icon says what the number means.
  if (local.length > 0)
    return (
      <>
        <SvgSend fill="var(--dxu-accent)" />
        {text("field.toSend", { count: local.length })}
        {newer.length > 0 && (
          <>
            <SvgGet fill="var(--dxu-accent)" role="img" aria-label={text("field.newer", { count: newer.length })} />
            {text("number", { value: newer.length })}
          </>
        )}
      </>
    );
  if (newer.length > 0)
    return (
      <>
        <SvgGet fill="var(--dxu-accent)" />
        {text("field.newer", { count: newer.length })}
      </>
    );
  return (
    <>
      <SvgAllSent fill="var(--dxu-positive)" />
      {text("field.allSent")}
    </>
  );
}
