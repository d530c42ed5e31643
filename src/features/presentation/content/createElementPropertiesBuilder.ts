/*
 * Collects the values of one record in a stack of appenders while a traverser walks through it.
 * Plain values go to the appender on top, and a struct or list hands itself to the one below when
 * it is finished. Categories differ: they are shared by all their fields, leave the stack without
 * being finished, and are put into their parents only when the item ends. The result then leaves
 * through a callback.
 */
import { PropertyValueFormat } from "#common/presentation/DescriptorProps.ts";
import { assert } from "#core/assert.ts";
import { Id64 } from "#core/ids/Id64.ts";
import { CategoryDescription } from "./CategoryDescription.ts";
import type { Item } from "./Content.ts";
import type { CompositeValueProps, ContentVisitor } from "./ContentVisitor.ts";
import { createContentTraverser } from "./createContentTraverser.ts";
import type { Descriptor } from "./Descriptor.ts";
import type { ElementProperties, ElementPropertyItem, ElementPropertyItems } from "./ElementProperties.ts";
import type { FieldHierarchy } from "./fieldHierarchies.ts";

/**
 * Returns a function that makes a plain object of one record, which can be read without the descriptor. What has no value
 * is left out.
 */
export function createElementPropertiesBuilder(): (descriptor: Descriptor, item: Item) => ElementProperties {
  // Each call has its own visitor and traverser, so nothing of one record is carried over to the
  // next, and the fields are arranged anew.
  return (descriptor, item) => {
    let properties: ElementProperties | undefined;
    const visitor = new ElementPropertiesVisitor((finished) => {
      properties = finished;
    });
    // The traversal is synchronous, so the callback has set the result by the time it returns.
    createContentTraverser(visitor, descriptor)([item]);
    assert(properties, "The record wasn't visited");
    return properties;
  };
}

interface Appender {
  append(label: string, item: ElementPropertyItem): void;
  finish(): void;
}

/** Takes the items of an element. Categories come last, the innermost first, as empty ones are left out. */
class ElementPropertiesAppender implements Appender {
  private readonly item: Item;
  private readonly onFinished: (properties: ElementProperties) => void;
  /**
   * Keyed by label: of two fields with the same label at the same place, the later one stays.
   */
  private readonly items: Record<string, ElementPropertyItem> = {};
  /**
   * Keyed by name and not by label, so two categories with the same label keep separate appenders.
   */
  private readonly categories = new Map<string, CategoryItemAppender>();

  constructor(item: Item, onFinished: (properties: ElementProperties) => void) {
    this.item = item;
    this.onFinished = onFinished;
  }

  append(label: string, item: ElementPropertyItem): void {
    this.items[label] = item;
  }

  getCategoryAppender(parent: Appender, category: CategoryDescription): CategoryItemAppender {
    // The parent counts only when a category is first met. Later fields get the same appender,
    // even if fields of other categories came in between.
    const appender = this.categories.get(category.name) ?? new CategoryItemAppender(parent, category);
    this.categories.set(category.name, appender);
    return appender;
  }

  finish(): void {
    // Deeper ones come first, so that Child (depth 2) is in Root (depth 1) before Root checks
    // whether it is empty. At equal depth the higher priority goes first, which decides the order
    // of the keys in the parent.
    const order = (a: CategoryItemAppender, b: CategoryItemAppender) => b.depth - a.depth || b.priority - a.priority;
    for (const appender of [...this.categories.values()].sort(order)) appender.finish();
    // Only the first key of the record gives the id. Without one the invalid id is used, and
    // without a class an empty label.
    const { classInfo, primaryKeys, label } = this.item;
    this.onFinished({
      class: classInfo?.label ?? "",
      id: primaryKeys.at(0)?.id ?? Id64.invalid,
      label: label.displayValue,
      items: this.items,
    });
  }
}

class CategoryItemAppender implements Appender {
  readonly depth: number;
  private readonly parent: Appender;
  private readonly category: CategoryDescription;
  private readonly items: Record<string, ElementPropertyItem> = {};

  constructor(parent: Appender, category: CategoryDescription) {
    this.parent = parent;
    this.category = category;
    // The length of the path from the outermost category: 1 at the top, 2 for a category inside
    // it.
    this.depth = CategoryDescription.getPath(category).length;
  }

  get priority(): number {
    return this.category.priority;
  }

  append(label: string, item: ElementPropertyItem): void {
    this.items[label] = item;
  }

  finish(): void {
    if (Object.keys(this.items).length === 0) return;
    this.parent.append(this.category.label, { type: "category", items: this.items });
  }
}

class ArrayItemAppender implements Appender {
  private readonly parent: Appender;
  private readonly props: CompositeValueProps;
  private readonly items: ElementPropertyItem[] = [];

  constructor(parent: Appender, props: CompositeValueProps) {
    this.parent = parent;
    this.props = props;
  }

  /**
   * Entries go by position, so the label is dropped. One without a value never arrives, and those
   * after it move up: "A", "" and "B" give two entries.
   */
  append(_label: string, item: ElementPropertyItem): void {
    this.items.push(item);
  }

  finish(): void {
    const { hierarchy, valueType } = this.props;
    const { label } = hierarchy.field;
    if (this.items.length === 0) return;
    assert(valueType.valueFormat === PropertyValueFormat.Array, `${label} is no list`);
    // The member type decides how the entries are unwrapped, and they have to agree with it. An
    // entry that is neither plain nor a struct, such as a list in a list, fails the assertion.
    if (valueType.memberType.valueFormat === PropertyValueFormat.Primitive) {
      const values = this.items.map((item) => {
        assert(item.type === "primitive", `${label} should have plain values`);
        return item.value;
      });
      this.parent.append(label, { type: "array", valueType: "primitive", values });
    } else {
      const values = this.items.map((item): ElementPropertyItems => {
        assert(item.type === "struct", `${label} should have structs`);
        return item.members;
      });
      this.parent.append(label, { type: "array", valueType: "struct", values });
    }
  }
}

class StructItemAppender implements Appender {
  private readonly parent: Appender;
  private readonly props: CompositeValueProps;
  private readonly members: Record<string, ElementPropertyItem> = {};

  constructor(parent: Appender, props: CompositeValueProps) {
    this.parent = parent;
    this.props = props;
  }

  append(label: string, item: ElementPropertyItem): void {
    this.members[label] = item;
  }

  finish(): void {
    // A struct without any value is left out, which can in turn leave the list or category around
    // it empty.
    if (Object.keys(this.members).length === 0) return;
    // If the parent is a list, it ignores this label and keeps the members.
    this.parent.append(this.props.hierarchy.field.label, { type: "struct", members: this.members });
  }
}

class ElementPropertiesVisitor implements ContentVisitor {
  private readonly onFinished: (properties: ElementProperties) => void;
  private element: ElementPropertiesAppender | undefined;
  /**
   * What is open at the moment, the innermost last. The element is at the bottom, and above it
   * come the categories, lists and structs.
   */
  private readonly appenders: Appender[] = [];

  constructor(onFinished: (properties: ElementProperties) => void) {
    this.onFinished = onFinished;
  }

  startContent(): boolean {
    return true;
  }

  finishContent(): void {}

  processFieldHierarchies({ hierarchies }: { readonly hierarchies: FieldHierarchy[] }): void {
    // Sorts the traverser's own array in place, so fields of higher priority are visited first and
    // their keys are added first.
    hierarchies.sort((a, b) => b.field.priority - a.field.priority);
  }

  startItem({ item }: { readonly item: Item }): boolean {
    this.element = new ElementPropertiesAppender(item, this.onFinished);
    this.appenders.push(this.element);
    return true;
  }

  finishItem(): void {
    // Takes the element itself off the stack; finishing it closes all categories and calls back
    // with the result.
    this.appenders.pop()?.finish();
  }

  startCategory({ category }: { readonly category: CategoryDescription }): boolean {
    assert(this.element, "A category comes outside of all records");
    // The current appender is read before the push, so it is the enclosing category or, for the
    // outermost, the element.
    this.appenders.push(this.element.getCategoryAppender(this.current, category));
    return true;
  }

  /** Its appender goes on with the next field of the category. */
  finishCategory(): void {
    this.appenders.pop();
  }

  startField(): boolean {
    return true;
  }

  finishField(): void {}

  startStruct(props: CompositeValueProps): boolean {
    // The struct isn't known to its parent until finishStruct, when it is clear whether it has
    // members.
    this.appenders.push(new StructItemAppender(this.current, props));
    return true;
  }

  finishStruct(): void {
    this.appenders.pop()?.finish();
  }

  startArray(props: CompositeValueProps): boolean {
    this.appenders.push(new ArrayItemAppender(this.current, props));
    return true;
  }

  finishArray(): void {
    // Popped before it is finished, in step with startArray; the list then adds itself to the
    // parent it was given there.
    this.appenders.pop()?.finish();
  }

  /** An element never differs from itself. */
  processMergedValue(): void {}

  processPrimitiveValue({ field, displayValue }: Parameters<ContentVisitor["processPrimitiveValue"]>[0]): void {
    // Tests for these two values and not for falsy ones, so a display value of 0 or false is kept
    // as text.
    if (displayValue === undefined || displayValue === "") return;
    this.current.append(field.label, { type: "primitive", value: String(displayValue) });
  }

  private get current(): Appender {
    const appender = this.appenders.at(-1);
    // Fails when nothing is open, as a value or category is expected between startItem and
    // finishItem.
    assert(appender, "A value comes outside of all records");
    return appender;
  }
}
