import { ConflictingLocksError } from "#common/element/ConflictingLocksError.ts";
import type { FrontendToBackendMethods } from "#common/host/FrontendToBackendMethods.ts";
import { EntoJsNames } from "#common/query/EntoJsNames.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { registerTxnListeners } from "#features/presentation/access/registerTxnListeners.ts";
import type { Content } from "#features/presentation/content/Content.ts";
import type { Field } from "#features/presentation/content/fields.ts";
import { getInnerFields } from "#features/presentation/content/records/findField.ts";
import { PresentationPropertyDataProvider } from "#features/presentation/properties/PresentationPropertyDataProvider.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isPrimitiveValue, type PropertyValue } from "#frontend/property/PropertyValue.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { describeFailure } from "#product/logging/reportFailure.ts";
import { forgetLockedElement, noteLockedElement } from "#product/state/useLockedElements.ts";
import { text } from "#product/texts.ts";

/** Gives what is known of elements, follows the changes of their model, and saves what people change. */
export class EditableProperties extends PresentationPropertyDataProvider {
  private readonly updateElements: FrontendToBackendMethods["updateElements"];
  private readonly stopWatching: () => void;

  constructor(varnix: BriefcaseConnection, updateElements: FrontendToBackendMethods["updateElements"]) {
    super({ varnix });
    this.updateElements = updateElements;
    this.stopWatching = registerTxnListeners(varnix.txns, () =>
      this.invalidateCache({ descriptor: true, content: true }),
    );
  }

  override [Symbol.dispose](): void {
    this.stopWatching();
    super[Symbol.dispose]();
  }

  override async getContent(): Promise<Content | undefined> {
    const content = await super.getContent();
    const ids = content?.contentSet.flatMap(({ primaryKeys }) => primaryKeys.map(({ id }) => id)) ?? [];
    const label = content?.contentSet.at(0)?.label.displayValue ?? "";
    for (const field of content?.descriptor.fields ?? []) {
      const name = this.varnix.isReadonly ? undefined : findChangeableName(field);
      protect(field, name === undefined);
      if (name !== undefined)
        field.extendedData = { ...field.extendedData, target: { name, ids, label } satisfies Target };
    }
    return content;
  }

  /** Gives all elements of a record the same value, in one step that can be undone. */
  async save({ extendedData, property }: PropertyRecord, value: PropertyValue): Promise<void> {
    const target = extendedData?.target as Target | undefined;
    if (!target || !isPrimitiveValue(value)) throw new Error(`${property.displayLabel} can't be changed here`);
    const changes = target.ids.map((id) => ({ id, [target.name]: value.value ?? null }));
    const { keys } = this;
    // It shows again whether it is still locked.
    forgetLockedElement(target.label);
    try {
      await this.updateElements(this.varnix.key, changes);
    } catch (error) {
      const failure = await this.explainFailure(error, target);
      if (this.keys !== keys) tellOfUnchanged(property.displayLabel, target.label, failure);
      throw failure;
    }
  }

  private async explainFailure(error: unknown, { ids, label }: Target): Promise<unknown> {
    if (VarnixError.isError(error, VarnixHubStatus.PullIsRequired))
      return new Error(text("properties.outdated"), { cause: error });
    if (VarnixError.isError(error, ChangeSetStatus.DownloadCancelled))
      return new Error(text("properties.cancelled"), { cause: error });
    if (!ConflictingLocksError.isError(error) || !error.holders)
      return new Error(describeFailure(error), { cause: error });
    const { conflictingLocks = [] } = error;
    const holders = error.areOwn ? text("properties.ownCopy", { name: error.holders }) : error.holders;
    const isLocked = new Set(conflictingLocks.map(({ objectId }) => objectId));
    // What they stand in may be locked instead.
    const locked = ids.filter((id) => isLocked.has(id));
    const names = ids.length > 1 ? await this.readNames(locked) : "";
    noteLockedElement(names || label, holders, conflictingLocks, error.areOwn);
    const reason = text(names ? "properties.someLocked" : "properties.locked", { holders, names });
    return new Error(error.areOwn ? `${reason} ${text("properties.ownLocked")}` : reason, { cause: error });
  }

  /** Returns the names of elements. If there are many, only the first ones are named, and all are counted. */
  private async readNames(ids: readonly Id64String[]): Promise<string> {
    const query = `SELECT COALESCE(UserLabel, CodeValue, '?') FROM FundoCore.Element
      WHERE InVirtualSet(?, EntoInstanceId) LIMIT ${maxNamed}`;
    const rows = await this.varnix.createQueryReader(query, new QueryBinder().bindIdSet(1, ids)).toArray();
    return (
      rows.map((row) => String((row as readonly unknown[])[0])).join(", ") +
      (ids.length > maxNamed ? ` … (${ids.length})` : "")
    );
  }
}

/** How many elements a message names. */
const maxNamed = 3;

/** For people who have selected something else meanwhile: they no longer see the field that says it. */
function tellOfUnchanged(property: string, element: string, failure: unknown): void {
  const brief = text("properties.unchanged", { property, element });
  const message = new NotifyMessageDetails(OutputMessagePriority.Warning, brief, describeFailure(failure));
  AppServices.notifications.outputMessage(message);
}

/** Where a value is kept. Others may be selected by the time that people end their typing. */
interface Target {
  readonly ids: readonly Id64String[];
  /** What people call them. */
  readonly label: string;
  /** In the records of elements. */
  readonly name: string;
}

/** Elements keep codes, places and the like in records of their own. */
function findChangeableName(field: Field): string | undefined {
  if (field.isReadonly || !field.isPropertiesField()) return undefined;
  const [{ property }, ...others] = field.properties;
  const isPlain = property.name === "UserLabel" || !property.classInfo.name.startsWith("FundoCore:");
  const isSame = others.every((other) => other.property.name === property.name);
  return isPlain && isSame ? EntoJsNames.toJsName(property.name) : undefined;
}

/** What a value consists of can't be changed on its own. */
function protect(field: Field, isReadonly: boolean): void {
  field.isReadonly = isReadonly;
  for (const inner of getInnerFields(field)) protect(inner, true);
}
