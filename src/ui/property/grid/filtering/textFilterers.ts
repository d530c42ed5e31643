/*
 * Filters categories by label, and records by label or by displayed value. Each filterer keeps its
 * text in a FilterText, which cleans it, raises the filterer's change event and turns found places
 * into a result. The filterers for categories and for records have different base classes, so they
 * share this behaviour through that object.
 */
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import type { PropertyCategory } from "#ui/property/grid/PropertyData.ts";
import { findMatches } from "#ui/property/text/findMatches.ts";
import {
  FilteredType,
  type IPropertyDataFilterer,
  PropertyCategoryDataFiltererBase,
  type PropertyDataFilterResult,
  PropertyRecordDataFiltererBase,
} from "./PropertyDataFilterer.ts";

/** What people search for. The case doesn't count, nor do blanks at the ends. */
class FilterText {
  private text: string;

  constructor(text: string) {
    this.text = clean(text);
  }

  get(): string {
    return this.text;
  }

  set(text: string, { onFilterChanged }: IPropertyDataFilterer): void {
    const cleaned = clean(text);
    // Compared after cleaning: going from "area" to "Area " changes nothing and causes no new
    // filtering.
    if (cleaned === this.text) return;
    // Has to come before the event, as listeners may read the text at once.
    this.text = cleaned;
    onFilterChanged.raiseEvent();
  }

  find(target: string, type: FilteredType): PropertyDataFilterResult {
    // An empty text lets everything through, without a count, so that nothing is listed as a match
    // or opened.
    if (this.text === "") return { matchesFilter: true };
    const matchesCount = findMatches(target, this.text).length;
    if (matchesCount === 0) return { matchesFilter: false };
    const isValue = type === FilteredType.Value;
    return {
      matchesFilter: true,
      shouldExpandNodeParents: true,
      // People who search for a heading want to see what stands below it.
      ...(!isValue && { shouldForceIncludeDescendants: true }),
      matchesCount,
      filteredTypes: [type],
    };
  }
}

/**
 * Text made only of blanks becomes empty, which makes its filterer inactive.
 */
function clean(text: string): string {
  return text.toLowerCase().trim();
}

/** Finds categories by their labels. */
export class PropertyCategoryLabelFilterer extends PropertyCategoryDataFiltererBase {
  private readonly text: FilterText;

  constructor(filterText = "") {
    super();
    this.text = new FilterText(filterText);
  }

  get filterText(): string {
    // Gives the cleaned text, so after setting " LONG " it reads "long".
    return this.text.get();
  }
  set filterText(text: string) {
    this.text.set(text, this);
  }

  override get isActive(): boolean {
    return this.filterText !== "";
  }

  override async categoryMatchesFilter({ label }: PropertyCategory): Promise<PropertyDataFilterResult> {
    return this.text.find(label, FilteredType.Category);
  }
}

/** Finds properties by a text. */
abstract class RecordTextFilterer extends PropertyRecordDataFiltererBase {
  protected readonly text: FilterText;

  constructor(filterText = "") {
    super();
    this.text = new FilterText(filterText);
  }

  get filterText(): string {
    return this.text.get();
  }
  set filterText(text: string) {
    // The filterer passes itself, because the event to raise is its own.
    this.text.set(text, this);
  }

  override get isActive(): boolean {
    return this.filterText !== "";
  }
}

export class LabelPropertyDataFilterer extends RecordTextFilterer {
  override async recordMatchesFilter({ property }: PropertyRecord): Promise<PropertyDataFilterResult> {
    // Structs and arrays have labels too. If one matches, everything in it stays.
    return this.text.find(property.displayLabel, FilteredType.Label);
  }
}

export class DisplayValuePropertyDataFilterer extends RecordTextFilterer {
  override async recordMatchesFilter({ value }: PropertyRecord): Promise<PropertyDataFilterResult> {
    // While a text is set, a struct or array never matches here, and depends on the values inside
    // it.
    if (!isPrimitiveValue(value)) return { matchesFilter: !this.isActive };
    // A value without display text is searched as an empty one.
    return this.text.find(value.displayValue ?? "", FilteredType.Value);
  }
}
