import { QoEvent } from "#core/events/QoEvent.ts";
import type {
  FormatDefinition,
  FormatSet,
  FormatsChangedArgs,
  FormatsProvider,
  SyncFormatsProvider,
  UnitSystemKey,
} from "#quantity/format/FormatsProvider.ts";
import { parseFullName } from "#schema/SchemaItemKey.ts";

export interface FormatSetFormatsProviderProps {
  /** Stays the caller's: adding and removing formats changes it. */
  readonly formatSet: FormatSet;
  /** Asked for the names that the set doesn't have. */
  readonly fallbackProvider?: FormatsProvider | SyncFormatsProvider;
}

/** Finds formats in a set that people edit. An entry that names another one has that one's format. */
export class FormatSetFormatsProvider implements SyncFormatsProvider {
  /** Tells of edits made here; what changes in the fallback, the fallback tells. */
  readonly onFormatsChanged = new QoEvent<(args: FormatsChangedArgs) => void>();
  private readonly formatSet: FormatSet;
  private readonly fallbackProvider: FormatsProvider | SyncFormatsProvider | undefined;
  /** What the entries that name another one name. */
  private readonly references = new Map<string, string>();

  constructor({ formatSet, fallbackProvider }: FormatSetFormatsProviderProps) {
    this.formatSet = formatSet;
    this.fallbackProvider = fallbackProvider;
    for (const [name, format] of Object.entries(formatSet.formats))
      if (typeof format === "string") this.references.set(name, format);
  }

  async getFormat(name: string, system?: UnitSystemKey, context?: unknown): Promise<FormatDefinition | undefined> {
    const nextContext = extendProviderContext(context, this);
    if (nextContext === undefined) return undefined;
    const format = this.resolveReference(this.normalizeFormatName(name));
    return typeof format === "string" ? this.fallbackProvider?.getFormat(format, system, nextContext) : format;
  }

  /** Like `getFormat`. A fallback that can't answer at once isn't asked. */
  getFormatSync(name: string, system?: UnitSystemKey, context?: unknown): FormatDefinition | undefined {
    const nextContext = extendProviderContext(context, this);
    if (nextContext === undefined) return undefined;
    const format = this.resolveReference(this.normalizeFormatName(name));
    if (typeof format !== "string") return format;
    const { fallbackProvider } = this;
    return fallbackProvider !== undefined && "getFormatSync" in fallbackProvider
      ? fallbackProvider.getFormatSync(format, system, nextContext)
      : undefined;
  }

  private findEntry(name: string): FormatDefinition | string | undefined {
    const { formats } = this.formatSet;
    return Object.hasOwn(formats, name) ? formats[name] : undefined;
  }

  /** Kinds of quantity go by "Schema.Item" here, however the caller writes them. */
  private normalizeFormatName(name: string): string {
    if (this.findEntry(name) !== undefined) return name;
    const [schemaName, itemName] = parseFullName(name);
    return schemaName === "" ? name : `${schemaName}.${itemName}`;
  }

  /** The format that a name leads to, the name that the set doesn't have, or `undefined` for names that lead in a circle. */
  private resolveReference(name: string): FormatDefinition | string | undefined {
    const visited = new Set<string>();
    let next = name;
    while (!visited.has(next)) {
      visited.add(next);
      const entry = this.findEntry(next);
      if (entry === undefined) return next;
      if (typeof entry !== "string") return entry;
      next = entry;
    }
    return undefined;
  }

  /** Adds a format, or the name of the one to use instead. An entry of the same name is replaced. */
  async addFormat(name: string, format: FormatDefinition | string): Promise<void> {
    this.formatSet.formats[name] = format;
    if (typeof format === "string") this.references.set(name, format);
    else this.references.delete(name);
    this.raiseFormatsChanged(name, this.getFormatsReferencingTarget(name));
  }

  async removeFormat(name: string): Promise<void> {
    const affected = this.getFormatsReferencingTarget(name);
    delete this.formatSet.formats[name];
    this.references.delete(name);
    this.raiseFormatsChanged(name, affected);
  }

  private raiseFormatsChanged(name: string, affected: Set<string>): void {
    this.onFormatsChanged.raiseEvent({ formatsChanged: Array.from(affected.add(name)) });
  }

  /** The names that lead to another one, directly or through others. */
  getFormatsReferencingTarget(target: string, found = new Set<string>()): Set<string> {
    for (const [name, reference] of this.references)
      if (reference === target && !found.has(name)) this.getFormatsReferencingTarget(name, found.add(name));
    return found;
  }
}

/** The providers that a look-up has passed, with one more; `undefined` when it has passed that one before. */
function extendProviderContext(context: unknown, provider: FormatsProvider): readonly unknown[] | undefined {
  const passed: readonly unknown[] = Array.isArray(context) ? context : [];
  return passed.includes(provider) ? undefined : [...passed, provider];
}
