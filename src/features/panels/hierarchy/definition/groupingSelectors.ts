/*
 * Writes SQL expressions that make SQLite build, for each row, a JSON object with the grouping
 * wishes of its node. The pieces are pairs of a key and an expression, and `serialize` turns a
 * list of them into one `json_object` call, which can in turn be the expression of an outer pair.
 * Nothing is evaluated here: fixed values become literals, while expressions given by the caller
 * are inserted as they are.
 */
import type {
  BaseClassesGroupingParams,
  GroupingOptions,
  LabelGroupingParams,
  PropertiesGroupingParams,
  PropertyGroup,
  PropertyValueRange,
} from "#features/panels/hierarchy/grouping/GroupingParams.ts";
import { createRawPropertyValueSelector, createTextLiteral } from "#features/presentation/access/valueSelectors.ts";

/** A wish that is known, or an expression that gives it for each row. */
type Selectable<T> = { readonly [K in keyof T]: T[K] | { readonly selector: string } };

/**
 * Leaves out the value because the query reads it from each row, through the alias given here.
 */
export interface PropertyGroupSelectorProps extends Omit<PropertyGroup, "propertyValue"> {
  /** What the query calls the class that has the property. */
  readonly propertyClassAlias: string;
}

/** How the nodes of a query want to be grouped. */
export interface GroupingSelectorProps {
  /**
   * The options may differ from row to row, but the class names are fixed when the query is
   * written.
   */
  readonly byBaseClasses?: Selectable<GroupingOptions> & Pick<BaseClassesGroupingParams, "fullClassNames">;
  readonly byClass?: true | Selectable<GroupingOptions>;
  readonly byProperties?: Selectable<GroupingOptions> &
    Pick<PropertiesGroupingParams, "propertiesClassName"> & {
      readonly propertyGroups: readonly PropertyGroupSelectorProps[];
    };
  readonly byLabel?: LabelGroupingParams;
}

/** A member of a JSON object, with the expression that gives its value. */
export interface KeyAndSelector {
  readonly key: string;
  readonly selector: string;
}

/** Writes the JSON of all wishes; see `GroupingParams`. */
export function createGroupingSelector({
  byBaseClasses,
  byClass,
  byProperties,
  byLabel,
}: GroupingSelectorProps): string {
  // A wish that isn't given adds no member, so without any the result is an empty JSON object.
  const members: KeyAndSelector[] = [];
  if (byLabel)
    members.push({
      key: "byLabel",
      selector: serialize(byLabel === true ? [] : createLabelGroupingBaseParamsSelectors(byLabel)),
    });
  // `true` asks for the grouping without options and writes an empty object, so the key is still
  // there: `byClass: true` alone gives {"byClass":{}}.
  if (byClass)
    members.push({
      key: "byClass",
      selector: serialize(byClass === true ? [] : createBaseGroupingParamSelectors(byClass)),
    });
  if (byBaseClasses) {
    // Two names, S.A and S.B, become `json_array('S.A', 'S.B')`, in the order given.
    const names = byBaseClasses.fullClassNames.map(createTextLiteral).join(", ");
    members.push({
      key: "byBaseClasses",
      selector: serialize([
        { key: "fullClassNames", selector: `json_array(${names})` },
        ...createBaseGroupingParamSelectors(byBaseClasses),
      ]),
    });
  }
  if (byProperties) {
    const groups = byProperties.propertyGroups.map((group) => serialize(createPropertyGroupSelectors(group)));
    members.push({
      key: "byProperties",
      selector: serialize([
        { key: "propertiesClassName", selector: createTextLiteral(byProperties.propertiesClassName) },
        { key: "propertyGroups", selector: `json_array(${groups.join(", ")})` },
        ...createBaseGroupingParamSelectors(byProperties),
      ]),
    });
  }
  return serialize(members);
}

export function createLabelGroupingBaseParamsSelectors(byLabel: Exclude<LabelGroupingParams, true>): KeyAndSelector[] {
  const { action, groupId } = byLabel;
  const members: KeyAndSelector[] = [];
  if (action) members.push({ key: "action", selector: createTextLiteral(action) });
  if (groupId !== undefined) members.push({ key: "groupId", selector: createTextLiteral(groupId) });
  // Labels that are merged take no further options: even if some are present, only the action and
  // the group id are written.
  return action === "merge" ? members : [...members, ...createBaseGroupingParamSelectors(byLabel)];
}

/**
 * Leaves out options that are undefined but writes those that are false, so whoever reads the JSON
 * can tell "not said" from "no".
 */
export function createBaseGroupingParamSelectors(params: Selectable<GroupingOptions>): KeyAndSelector[] {
  return (["hideIfNoSiblings", "hideIfOneGroupedNode", "autoExpand"] as const).flatMap((key) => {
    const wish = params[key];
    return wish === undefined ? [] : [{ key, selector: createJsonSelector(wish) }];
  });
}

/**
 * Bounds are written as bare numbers and a label only if there is one: from 0 to 10 without a
 * label gives {"fromValue":0,"toValue":10}. An empty list still gives the member, with an empty
 * array.
 */
export function createRangeParamSelectors(ranges: readonly PropertyValueRange[]): KeyAndSelector[] {
  const selectors = ranges.map(({ fromValue, toValue, rangeLabel }) =>
    serialize([
      { key: "fromValue", selector: String(fromValue) },
      { key: "toValue", selector: String(toValue) },
      ...(rangeLabel === undefined ? [] : [{ key: "rangeLabel", selector: createTextLiteral(rangeLabel) }]),
    ]),
  );
  return [{ key: "ranges", selector: `json_array(${selectors.join(", ")})` }];
}

/**
 * The name is a fixed text, while the value is an expression on the row, so nodes of one query can
 * carry different values for the same property.
 */
function createPropertyGroupSelectors(group: PropertyGroupSelectorProps): KeyAndSelector[] {
  return [
    { key: "propertyName", selector: createTextLiteral(group.propertyName) },
    { key: "propertyValue", selector: createRawPropertyValueSelector(group.propertyClassAlias, group.propertyName) },
    ...(group.ranges ? createRangeParamSelectors(group.ranges) : []),
  ];
}

/** Writes a value so that it stands in JSON as what it is: SQLite has no truth values of its own. */
export function createJsonSelector(value: string | number | boolean | { readonly selector: string }): string {
  // An expression is trusted to yield what JSON should hold: one that gives 1 stands there as the
  // number 1, not as true.
  if (typeof value === "object") return value.selector;
  // `json('true')` puts the JSON value true into the object; a plain 'true' would end up as a
  // quoted text.
  if (typeof value === "boolean") return `json('${value}')`;
  return typeof value === "number" ? String(value) : createTextLiteral(value);
}

/** Writes a JSON object. */
export function serialize(members: readonly KeyAndSelector[]): string {
  // SQLite embeds the result of a JSON function as JSON when the call stands directly as an
  // argument, which is why nesting these calls gives nested objects. The same JSON passed as an
  // ordinary text would be quoted as a string.
  return `json_object(${members.map(({ key, selector }) => `${createTextLiteral(key)}, ${selector}`).join(", ")})`;
}
