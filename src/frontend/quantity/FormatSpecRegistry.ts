import { Logger } from "#core/logging/Logger.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import type { FormatProps } from "#quantity/format/FormatProps.ts";
import type { FormatsProvider, UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import type { FormatterSpec } from "#quantity/format/FormatterSpec.ts";
import type { ParserSpec } from "#quantity/parse/ParserSpec.ts";
import { unitSystemKeys } from "./QuantityTypeDefinition.ts";

/** Writes and reads one kind of quantity. */
export interface FormattingSpecEntry {
  readonly formatterSpec: FormatterSpec;
  readonly parserSpec: ParserSpec;
}

type EntriesBySystem = Map<UnitSystemKey, FormattingSpecEntry>;
type CreateEntry = (formatProps: FormatProps, persistenceUnitName: string) => Promise<FormattingSpecEntry>;

/** The specs of the kinds of quantity in use, for each unit that values are kept in and each unit system. */
export class FormatSpecRegistry {
  private readonly entries = new Map<string, Map<string, EntriesBySystem>>();
  private readonly createEntry: CreateEntry;

  constructor(createEntry: CreateEntry) {
    this.createEntry = createEntry;
  }

  find(kindOfQuantity: string, persistenceUnit: string, system: UnitSystemKey): FormattingSpecEntry | undefined {
    return this.entries.get(kindOfQuantity)?.get(persistenceUnit)?.get(system);
  }

  /** The entries of a kind of quantity by the units that values are kept in; `undefined` without any. */
  findByName(kindOfQuantity: string, system: UnitSystemKey): Map<string, FormattingSpecEntry> | undefined {
    const found = new Map<string, FormattingSpecEntry>();
    for (const [persistenceUnit, entries] of this.entries.get(kindOfQuantity) ?? []) {
      const entry = entries.get(system);
      if (entry) found.set(persistenceUnit, entry);
    }
    return found.size > 0 ? found : undefined;
  }

  async add(
    kindOfQuantity: string,
    persistenceUnit: string,
    formatProps: FormatProps,
    system: UnitSystemKey,
  ): Promise<void> {
    const entry = await this.createEntry(formatProps, persistenceUnit);
    const byUnit = this.entries.get(kindOfQuantity) ?? new Map<string, EntriesBySystem>();
    this.entries.set(kindOfQuantity, byUnit);
    const bySystem = byUnit.get(persistenceUnit) ?? new Map<UnitSystemKey, FormattingSpecEntry>();
    byUnit.set(persistenceUnit, bySystem);
    bySystem.set(system, entry);
  }

  /** Makes the entries of changed formats again. Those that have no format any longer, or one that can't be used, go. */
  async rebuild(formatsProvider: FormatsProvider, names: "all" | readonly string[]): Promise<void> {
    for (const name of names === "all" ? [...this.entries.keys()] : names) {
      const byUnit = this.entries.get(name);
      if (!byUnit) continue;
      for (const system of unitSystemKeys) {
        const props = await formatsProvider.getFormat(name, system);
        for (const [persistenceUnit, bySystem] of byUnit) {
          try {
            if (props) await this.add(name, persistenceUnit, props, system);
            else bySystem.delete(system);
          } catch (error) {
            bySystem.delete(system);
            Logger.logWarning(
              `${FrontendLoggerCategory.Package}.QuantityFormatter`,
              `Unable to rebuild format ${name} for persistence unit ${persistenceUnit} and system ${system}: ${Logger.getExceptionMessage(error)}`,
            );
          }
        }
      }
      for (const [persistenceUnit, bySystem] of byUnit) if (bySystem.size === 0) byUnit.delete(persistenceUnit);
      if (byUnit.size === 0) this.entries.delete(name);
    }
  }
}
