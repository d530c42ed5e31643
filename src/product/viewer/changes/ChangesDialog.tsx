/*
 * Shows what a ModelChanges object knows and turns clicks into calls on it. The dialog subscribes
 * to the store, so the outcome of a call comes back as new state and not as a return value;
 * sending also uses the result, for its message. While something is sent or fetched, a progress
 * view takes the place of the whole content, the form included. That is why text which has to
 * outlive the exchange is kept in the ModelChanges object and not just in the form.
 */
import { type FormEvent, useEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import type { LocalElementChange } from "#common/host/LocalChanges.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";
import { selectElements } from "#product/viewer/zoomToSelected.tsx";
import type { SchemaView } from "#schema/view/SchemaView.ts";
import { StatusBarDialog } from "#ui/bars/statusBar/StatusBarField.tsx";
import { Alert } from "#ui/kit/frame/Alert.tsx";
import { Anchor } from "#ui/kit/frame/Text.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { Input } from "#ui/kit/input/Input.tsx";
import { ProgressBar } from "#ui/kit/progress/ProgressBar.tsx";
import { useActiveVarnixConnection } from "#ui/stage/state/activeModel.ts";
import { groupChanges } from "./groupChanges.ts";
import { SvgAdded, SvgChanged, SvgDeleted, SvgGet, SvgSend } from "./icons.tsx";
import { LockedElements } from "./LockedElements.tsx";
import type { ChangesState, ModelChanges } from "./ModelChanges.ts";
import { text } from "./texts.ts";
import "./ChangesDialog.css";

/**
 * The keys are the kinds of changes, so a row finds its icon by the kind of its group.
 */
const icons = { added: SvgAdded, changed: SvgChanged, deleted: SvgDeleted };

/** What this computer and others don't have in common, with the ways to exchange it. */
export function ChangesDialog({ changes }: { readonly changes: ModelChanges }) {
  const state = useStore(changes.store);
  const { local, newer, received, activity, dropped, hasRecovered, failure, conflict, doubt } = state;
  // Compared with false, since the status may not be known yet. Unknown counts as online, and the
  // buttons stay enabled.
  const isOffline = useConnectivityStatus(({ isOnline }) => isOnline === false);
  // The hint for this is shown only when there is a network, as signing in wouldn't help without
  // one.
  const isSignedOut = useAppState(({ user }) => user === undefined);
  const findLabel = useClassLabels();
  // Opening the dialog asks the hub at once rather than waiting for the next regular check. The
  // promise can be dropped because the method handles failures of the request itself.
  useEffect(() => void changes.findNewer(), [changes]);
  // This return comes after all hooks, because React needs the same hooks in each render, whether
  // or not something is going on.
  if (activity) return <Progress changes={changes} activity={activity} />;
  return (
    <StatusBarDialog title={text("title")} className="changes">
      {failure !== undefined && (
        <Alert type="negative" title={text("failed")}>
          {failure}
          {conflict && (
            <>
              <p>{text(conflict === "locked" ? "conflict.lockedHint" : "conflict.hint")}</p>
              <Button onClick={() => changes.getNewer(true).catch(reportFailure)}>{text("conflict.keepTheirs")}</Button>
            </>
          )}
        </Alert>
      )}
      {dropped.length > 0 && (
        <Alert type="warning" title={text("merged")}>
          <ul>
            {dropped.map((change, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes
              <li key={index}>
                {text("dropped", {
                  name: change?.name ?? (change ? findLabel(change.classFullName) : text("something")),
                })}
              </li>
            ))}
          </ul>
        </Alert>
      )}
      {hasRecovered && (
        <Alert type="warning" title={text("recovered.title")}>
          {text("recovered.hint")}
        </Alert>
      )}
      {isOffline ? (
        <p className="hint">{text("offline")}</p>
      ) : (
        isSignedOut && <p className="hint">{text("signedOut")}</p>
      )}
      {local.length > 0 && (
        <section aria-label={text("yours")}>
          <h3>
            {text("yours")} <span>{text("number", { value: local.length })}</span>
          </h3>
          <ChangeList connection={changes.connection} changes={local} />
        </section>
      )}
      {received.length > 0 && (
        <section aria-label={text("received")}>
          <h3>
            {text("received")} <span>{text("number", { value: received.length })}</span>
          </h3>
          <ChangeList connection={changes.connection} changes={received} />
        </section>
      )}
      {newer.length > 0 && (
        <section aria-label={text("others")}>
          <h3>
            {text("others")} <span>{text("number", { value: newer.length })}</span>
          </h3>
          <ul>
            {newer.map(({ id, sender, description, pushDateTime }) => (
              <li key={id}>
                <span className="name">
                  {sender && <b>{sender}: </b>}
                  {description || text("noDescription")}
                </span>
                <time className="at" dateTime={pushDateTime}>
                  {formatTime(pushDateTime)}
                </time>
              </li>
            ))}
          </ul>
          {/* People may want them before they go on with work that isn't ready to be sent. */}
          <Button
            styleType={local.length === 0 ? "high-visibility" : "default"}
            startIcon={<SvgGet />}
            disabled={isOffline}
            onClick={() => changes.getNewer().catch(reportFailure)}
          >
            {text("get")}
          </Button>
        </section>
      )}
      <LockedElements connection={changes.connection} />
      {local.length === 0 && newer.length === 0 && !isOffline && !isSignedOut && (
        <p className="hint">{doubt ? text("doubt", { reason: doubt }) : text("upToDate")}</p>
      )}
      {local.length > 0 && <SendForm changes={changes} isOffline={isOffline} />}
    </StatusBarDialog>
  );
}

interface ChangeListProps {
  readonly connection: BriefcaseConnection;
  readonly changes: readonly LocalElementChange[];
}

/** Changed elements by their classes, with links to those that are still there. */
function ChangeList({ connection, changes }: ChangeListProps) {
  // Labels depend on schemas that load later. The list first shows short class names and renders
  // again when the labels are there.
  const findLabel = useClassLabels();
  return (
    <ul>
      {groupChanges(changes).map(({ kind, classFullName, changes: ofGroup }) => {
        const Icon = icons[kind];
        const label = findLabel(classFullName);
        const count = ofGroup.length;
        // A single element goes by its own name, or by its class if it has none. Three walls
        // become one text made of the count 3 and the label of the class.
        const name = count === 1 ? (ofGroup[0].name ?? label) : text("several", { count, name: label });
        // All elements of a group share a class, so the class of the group goes with each id.
        const keys = ofGroup.map(({ id }) => ({ className: classFullName, id }));
        // Selects the whole group, not one element. Deleted groups get plain text instead of a
        // link, as there is nothing left to select.
        const show = () => selectElements(connection, keys).catch(reportFailure);
        return (
          <li key={`${kind} ${classFullName}`}>
            <Icon />
            <span className="name">{kind === "deleted" ? name : <Anchor onClick={show}>{name}</Anchor>}</span>
            <span className="at">{text(`kinds.${kind}`)}</span>
          </li>
        );
      })}
    </ul>
  );
}

interface SendFormProps {
  readonly changes: ModelChanges;
  readonly isOffline: boolean;
}

function SendForm({ changes, isOffline }: SendFormProps) {
  // Starts with what was written before. The form is unmounted during an exchange and whenever the
  // dialog closes, so its own state doesn't last.
  const [description, setDescription] = useState(changes.description);
  const field = useRef<HTMLInputElement>(null);
  // In place of the first link, and after the box has noted what had the focus before.
  useEffect(() => field.current?.focus(), []);
  const send = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // Read before sending: the list of local changes is read again before the call below returns,
    // and by then those that were sent may no longer be in it.
    const count = changes.store.getState().local.length;
    // False means that sending failed, was cancelled, or that another exchange was going on. A
    // failure is already in the store, where the dialog shows it, so no message is needed here.
    if (!(await changes.send(description.trim()))) return;
    const message = new NotifyMessageDetails(OutputMessagePriority.Success, text("sent", { count }));
    // Goes to the notifications of the app because this form has been unmounted by the progress
    // view in the meantime. The function still runs to its end.
    VarnixApp.notifications.outputMessage(message);
  };
  return (
    <form onSubmit={(event) => send(event).catch(reportFailure)}>
      <Input
        ref={field}
        aria-label={text("description")}
        placeholder={text("description")}
        maxLength={255}
        value={description}
        onChange={({ target }) => {
          // State keeps the box up to date, and the assignment after it changes an object that
          // React doesn't watch. Both are needed.
          setDescription(target.value);
          // People may look at something else before they send.
          changes.description = target.value;
        }}
      />
      <Button type="submit" styleType="high-visibility" startIcon={<SvgSend />} disabled={isOffline}>
        {text("send")}
      </Button>
    </form>
  );
}

interface ProgressProps {
  readonly changes: ModelChanges;
  /**
   * Without undefined, since the dialog renders this view only while there is an activity.
   */
  readonly activity: NonNullable<ChangesState["activity"]>;
}

function Progress({ changes, activity: { kind, progress } }: ProgressProps) {
  // False both before the first report and once everything has come. With 3 of 5 loaded it is
  // true, with 5 of 5 it isn't.
  const isDownloading = progress !== undefined && progress.loaded < progress.total;
  // With 3 of 5 loaded this is 60. A total of 0 gives no value, as the division would yield NaN.
  // At 5 of 5 it would be 100, but the bar gets a value only while downloading and so shows none
  // during the merge.
  const value = progress && progress.total > 0 ? (100 * progress.loaded) / progress.total : undefined;
  // What has come is merged as a whole.
  const isMerging = kind === "getting" && progress !== undefined && !isDownloading;
  const title = text(`field.${kind}`);
  // Belongs to this mounted view. When the activity ends the view goes, and the next exchange
  // starts with a button that can be used again.
  const [isCancelled, setCancelled] = useState(false);
  const cancel = () => {
    // Aborting only sends a signal, and the activity lasts until the work has stopped. The
    // disabled button shows in the meantime that the click was taken.
    setCancelled(true);
    changes.cancel();
  };
  return (
    <StatusBarDialog title={title} className="changes">
      <section>
        <ProgressBar tone="accent" value={isDownloading ? value : undefined} aria-label={title} />
        <p>{text("goOn")}</p>
        {/* It may take a moment. */}
        <Button disabled={isCancelled || isMerging} onClick={cancel}>
          {text("cancel")}
        </Button>
      </section>
    </StatusBarDialog>
  );
}

function formatTime(time: string): string {
  const format = { dateStyle: "short", timeStyle: "short" } as const;
  // Follows the language of the page rather than that of the browser. An empty language attribute
  // becomes undefined, which selects the default locale, because Intl throws on an empty tag.
  return new Intl.DateTimeFormat(document.documentElement.lang || undefined, format).format(new Date(time));
}

/** Returns what finds the names that people know classes by. */
function useClassLabels(): (classFullName: string) => string {
  const connection = useActiveVarnixConnection();
  const [schemas, setSchemas] = useState<SchemaView>();
  useEffect(() => {
    // Without a connection nothing is loaded. If loading fails, the error is reported and names
    // fall back to those of the classes.
    connection?.getSchemaView().then(setSchemas, reportFailure);
  }, [connection]);
  // The pattern is greedy and removes everything up to the last colon or dot, so Building:Wall
  // becomes Wall. This applies while the schemas are loading, and to classes that are unknown or
  // have no label.
  return (name) => schemas?.findClass(name)?.label ?? name.replace(/^.*[:.]/, "");
}
