/*
 * Turns a filter into the class to read and the condition to put on it. The content class is first
 * narrowed to the classes that the filter allows; then a `RuleWriter` walks the nested rules and
 * joins the comparisons written for its leaves. Rules on related instances need joins, so these
 * move the whole condition into a subquery on instance ids. The texts name the content class by
 * the alias passed in, so the query around them must use that alias too.
 */
import { createContainsPattern } from "#common/presentation/containsPattern.ts";
import { writeGuidText } from "#common/presentation/writeGuidText.ts";
import { collect } from "#features/presentation/access/collect.ts";
import type { EntoClassHierarchyInspector } from "#features/presentation/access/EntoClassHierarchyInspector.ts";
import type { EntoSchemaProvider } from "#features/presentation/access/EntoSchemaProvider.ts";
import type { EntoSqlQueryExecutor } from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import { getClass } from "#features/presentation/access/getClass.ts";
import { PrimitiveValue } from "#features/presentation/access/PrimitiveValue.ts";
import { EntoMixinImpl, type EntoPropertyImpl } from "#features/presentation/access/schemaMetadata.ts";
import { createRawPrimitiveValueSelector, createTextLiteral } from "#features/presentation/access/valueSelectors.ts";
import {
  GenericInstanceFilter,
  type GenericInstanceFilterRule,
  type GenericInstanceFilterRuleGroup,
  type GenericInstanceFilterRuleOperator,
} from "#features/presentation/filter/GenericInstanceFilter.ts";
import { widenRule } from "#features/presentation/filter/widenRule.ts";
import { quoteClassName, quoteName } from "./quoteClassName.ts";
import { assignRelationshipPathAliases, createRelationshipPathJoinClause } from "./relationshipJoins.ts";
import { specializeContentClass } from "./specializeContentClass.ts";

/** Queries are for properties of mixins only: these don't know their classes. */
type SchemaAccess = EntoSchemaProvider & EntoClassHierarchyInspector & Partial<EntoSqlQueryExecutor>;

/**
 * The two belong together: where the filter leaves a single class, only `from` carries that
 * restriction, and `where` used with another class would let more instances through.
 */
export interface InstanceFilterClauses {
  /** The class to read, for behind FROM. */
  readonly from: string;
  /** A condition for behind WHERE; "TRUE" when all instances are wanted. */
  readonly where: string;
}

interface ContentClass {
  readonly fullName: string;
  /**
   * Written between brackets as it stands, so it must come without any.
   */
  readonly alias: string;
}

/** Writes the clauses of a query that leave the instances which a filter wants. */
export async function createInstanceFilterClauses(
  access: SchemaAccess,
  { filter, contentClass }: { readonly filter?: GenericInstanceFilter; readonly contentClass: ContentClass },
): Promise<InstanceFilterClauses> {
  const content = quoteClassName(contentClass.fullName);
  if (!filter) return { from: content, where: "TRUE" };
  const classes = await specializeContentClass({
    classHierarchyInspector: access,
    contentClassName: contentClass.fullName,
    filterClassNames: filter.filteredClassNames,
  });
  // No class is left that could have wanted instances, so the rules aren't even written. This
  // differs from having no filter, which gives "TRUE".
  if (classes.length === 0) return { from: content, where: "FALSE" };
  const condition = await new RuleWriter(access, filter, contentClass).write();
  // Reading the one remaining class already leaves out instances of the others, so no test of the
  // class id is needed.
  if (classes.length === 1) return { from: quoteClassName(classes[0]), where: condition };
  // With two or more classes there is no single one to read. The query stays on the content class
  // and tests the class id instead. Appending the condition with AND is sound because groups and
  // "not equal" comparisons bring their own parentheses, so no OR inside them can reach past the
  // class test.
  const isWanted = `[${contentClass.alias}].[EntoClassId] IS (${classes.map(quoteClassName).join(", ")})`;
  return { from: content, where: `${isWanted} AND ${condition}` };
}

/** Writes the rules of one filter as a condition. */
class RuleWriter {
  private readonly access: SchemaAccess;
  private readonly filter: GenericInstanceFilter;
  private readonly contentClass: ContentClass;

  constructor(access: SchemaAccess, filter: GenericInstanceFilter, contentClass: ContentClass) {
    this.access = access;
    this.filter = filter;
    this.contentClass = contentClass;
  }

  /**
   * Without related instances the condition stands directly on the content class. Otherwise it
   * moves, unchanged, into a subquery that has the joins.
   */
  async write(): Promise<string> {
    const { rules, relatedInstances } = this.filter;
    const condition = await this.writeRules(rules);
    if (relatedInstances.length === 0) return condition;
    // All conditions on an alias mean the same related instance, and an instance comes once however many it has.
    const { alias, fullName } = this.contentClass;
    // The index goes into the aliases, as in `rel_0_source` and `rel_1_source`, so that several
    // paths can be joined in one subquery without a clash.
    const joins = await Promise.all(relatedInstances.map((related, index) => this.writeJoins(related, index)));
    // The subquery gives the content class the same alias as the outer query. Inside, that alias
    // means the inner class, which is why the condition fits here without being rewritten.
    return `[${alias}].[EntoInstanceId] IN (
      SELECT [${alias}].[EntoInstanceId] FROM ${quoteClassName(fullName)} [${alias}] ${joins.join(" ")} WHERE ${condition})`;
  }

  private async writeJoins(
    { path, alias }: GenericInstanceFilter["relatedInstances"][number],
    index: number,
  ): Promise<string> {
    const source = path[0].sourceClassName;
    // The path may begin at a class that derives from that of the content.
    const sourceAlias = `rel_${index}_source`;
    // `quoteName` adds a quote character at each end; these are cut off because the steps take
    // aliases without them, like `sourceAlias`.
    const steps = assignRelationshipPathAliases(path, index, sourceAlias, quoteName(alias).slice(1, -1));
    // A LEFT JOIN keeps instances that have nothing related. An inner join would drop them before
    // the condition is tested, although a rule for a missing value, or another branch of an OR,
    // may want them.
    return `LEFT JOIN ${quoteClassName(source)} [${sourceAlias}]
        ON [${sourceAlias}].[EntoInstanceId] = [${this.contentClass.alias}].[EntoInstanceId]
      ${await createRelationshipPathJoinClause(this.access, steps)}`;
  }

  /**
   * Calls itself for nested groups and puts parentheses around each group that has rules: an "or"
   * group of A and an "and" group of B and C becomes `(A OR (B AND C))`.
   */
  private async writeRules(rule: GenericInstanceFilterRule | GenericInstanceFilterRuleGroup): Promise<string> {
    if (!GenericInstanceFilter.isFilterRuleGroup(rule)) return this.writeRule(rule);
    // A group without rules restricts nothing. It needs a text of its own, since joining no
    // conditions would leave `()`, which is no valid SQL.
    if (rule.rules.length === 0) return "TRUE";
    const conditions = await Promise.all(rule.rules.map((inner) => this.writeRules(inner)));
    return `(${conditions.join(rule.operator === "and" ? " AND " : " OR ")})`;
  }

  /**
   * Finds out where the property lives, in three steps: on a related instance, on the content
   * class, or on classes that the filter names for its properties.
   */
  private async writeRule(rule: GenericInstanceFilterRule): Promise<string> {
    const { alias, fullName } = this.contentClass;
    if (rule.sourceAlias !== "this") {
      const related = this.filter.relatedInstances.find((instance) => instance.alias === rule.sourceAlias);
      // The alias stands for the end of the path, so the last step tells the class. The property
      // is looked up only to learn whether it holds GUIDs; if it isn't found, the comparison is
      // written all the same.
      const target = related?.path.at(-1)?.targetClassName;
      const property = target === undefined ? undefined : await this.findProperty(target, rule.propertyName);
      return writeComparison(quoteName(rule.sourceAlias), rule, property);
    }
    const ofContent = await this.findProperty(fullName, rule.propertyName);
    if (ofContent) return writeComparison(`[${alias}]`, rule, ofContent);
    // Only classes that derive from the content's have the property.
    const conditions: string[] = [];
    // The set keeps a class that is named twice from adding its condition twice. Each class that
    // has the property adds a subquery on itself, as the content class has no such column to
    // compare.
    for (const name of new Set(this.filter.propertyClassNames)) {
      const property = await this.findProperty(name, rule.propertyName);
      if (!property) continue;
      const comparison = writeComparison("[p]", rule, property);
      for (const owner of await this.findQueriedClasses(name))
        conditions.push(`[${alias}].[EntoInstanceId] IN (
          SELECT [p].[EntoInstanceId] FROM ${quoteClassName(owner)} [p] WHERE ${comparison})`);
    }
    // When no class has the property, no instance matches, whatever the operator. One match among
    // the classes is enough, hence OR.
    return conditions.length > 0 ? `(${conditions.join(" OR ")})` : "FALSE";
  }

  /**
   * Ignores upper and lower case in property names, and returns undefined when the class has no
   * such property.
   */
  private async findProperty(className: string, propertyName: string): Promise<EntoPropertyImpl | undefined> {
    const properties = await (await getClass(this.access, className)).getProperties();
    return properties.find(({ name }) => name.toLowerCase() === propertyName.toLowerCase());
  }

  /** A mixin has no instances of its own: returns the classes of the content that have it. */
  private async findQueriedClasses(className: string): Promise<string[]> {
    if (!((await getClass(this.access, className)) instanceof EntoMixinImpl)) return [className];
    // Asks the data which classes occur among those instances of the content that have the mixin;
    // DISTINCT gives one row for each class rather than for each instance.
    const entosql = `SELECT DISTINCT ento_classname(this.EntoClassId, 's.c') FROM ${quoteClassName(this.contentClass.fullName)} this
      WHERE this.EntoClassId IS (${quoteClassName(className)})`;
    const rows = this.access.createQueryReader?.({ entosql }, { rowFormat: "Indexes" });
    // Rows come as arrays, so the class name is at index 0. Without a query reader, the classes
    // that the filter is limited to stand in; if it names none, the list is empty and the mixin
    // adds no condition.
    return rows ? (await collect(rows)).map((row) => String(row[0])) : [...(this.filter.filteredClassNames ?? [])];
  }
}

const operators = {
  "is-equal": "=",
  "is-not-equal": "<>",
  greater: ">",
  "greater-or-equal": ">=",
  less: "<",
  "less-or-equal": "<=",
  like: "LIKE",
} as const;

type ComparisonOperator = keyof typeof operators;

export function getEntoSqlComparisonOperator(operator: ComparisonOperator): string {
  return operators[operator];
}

/**
 * Separates the operators that compare with a value from those such as "is-null" or "is-true",
 * which have no entry in the table.
 */
function isComparison(operator: GenericInstanceFilterRuleOperator): operator is ComparisonOperator {
  return operator in operators;
}

function writeComparison(alias: string, rule: GenericInstanceFilterRule, entoProperty?: EntoPropertyImpl): string {
  const comparison = writeValueComparison(alias, rule, isGuid(entoProperty));
  // A missing value counts as different. People exclude it by choosing "empty".
  if (rule.operator !== "is-not-equal" || !rule.value) return comparison;
  // In SQL, NULL <> 'A' is not true but NULL, and WHERE drops such rows, so they are let in here
  // explicitly. A rule without a value returns earlier: it means "has a value", and adding IS NULL
  // would make it match everything.
  return `(${comparison} OR ${alias}.${quoteName(rule.propertyName)} IS NULL)`;
}

function isGuid(property: EntoPropertyImpl | undefined): boolean {
  return property?.isPrimitive() === true && property.extendedTypeName?.toLowerCase() === "guid";
}

function writeValueComparison(alias: string, rule: GenericInstanceFilterRule, isOfGuid: boolean): string {
  const { propertyName, propertyTypeName, operator, value } = widenRule(rule);
  const property = `${alias}.${quoteName(propertyName)}`;
  if (operator === "is-true") return `${property} = TRUE`;
  if (operator === "is-false") return `${property} = FALSE`;
  // To be equal to no value means to have none.
  if (!isComparison(operator) || value === undefined) {
    // "is-null", and "is-equal" without a value, give IS NULL. All others that get here give IS
    // NOT NULL, even "greater" when its value is missing.
    const isMissing = operator === "is-null" || operator === "is-equal";
    return `${property} IS ${isMissing ? "" : "NOT "}NULL`;
  }
  const { roundingError = 0 } = value;
  // The rules engine gives dates as texts.
  const isDateText = /^datetime$/i.test(propertyTypeName) && typeof value.rawValue === "string";
  const rawValue = isDateText ? new Date(String(value.rawValue)) : value.rawValue;
  const sign = getEntoSqlComparisonOperator(operator);
  // Comes before the branches for the value's type, because a search for contained text treats any
  // value as text. A GUID property is turned into text first, so that the pattern has text to
  // match.
  if (operator === "like") return writeContains(isOfGuid ? writeGuidText(property) : property, String(rawValue));
  // The two tests let through just "is-equal" and "is-not-equal"; "greater-or-equal" ends in
  // "equal" too but must stay a plain comparison. With a value of 10 and a rounding error of 0.5,
  // "is-equal" becomes BETWEEN 9.5 AND 10.5, both ends included.
  if (typeof rawValue === "number" && roundingError > 0 && /equal$/.test(operator) && /^is/.test(operator)) {
    const range = `BETWEEN ${rawValue - roundingError} AND ${rawValue + roundingError}`;
    return `${property} ${operator === "is-equal" ? "" : "NOT "}${range}`;
  }
  // Other programs store finer times than the milliseconds that people see.
  if (rawValue instanceof Date)
    return `strftime('%Y-%m-%dT%H:%M:%fZ', ${property}) ${sign} '${rawValue.toISOString()}'`;
  // An object with an id is compared by that id alone; whatever else it holds has no effect.
  if (typeof rawValue === "object" && "id" in rawValue)
    return `${property} ${sign} ${createRawPrimitiveValueSelector(rawValue.id)}`;
  if (PrimitiveValue.isPoint2d(rawValue) || PrimitiveValue.isPoint3d(rawValue)) {
    const coordinates = Object.entries(rawValue).map(
      // Filters may have been stored by others: no text may pass for a coordinate.
      ([name, coordinate]) => `${property}.${quoteName(name)} ${sign} ${Number(coordinate)}`,
    );
    // Points are equal when all coordinates are, but differ as soon as one does. For x 1 and y 2,
    // "is-equal" asks for x = 1 AND y = 2, "is-not-equal" for x <> 1 OR y <> 2.
    return `(${coordinates.join(operator === "is-not-equal" ? " OR " : " AND ")})`;
  }
  return `${property} ${sign} ${typeof rawValue === "string" ? createTextLiteral(rawValue) : createRawPrimitiveValueSelector(rawValue)}`;
}

function writeContains(property: string, text: string): string {
  const { pattern, exactText } = createContainsPattern(text);
  // In this template literal the two backslashes write one, and SQLite accepts only a single
  // character after ESCAPE. The pattern must therefore mark its literal wildcards with a
  // backslash.
  const isLike = `${property} LIKE ${createTextLiteral(pattern)} ESCAPE '\\'`;
  // When `createContainsPattern` also returns an exact text, LIKE isn't enough and `contains_text`
  // has to agree. The parentheses keep both together inside a larger condition.
  return exactText === undefined
    ? isLike
    : `(${isLike} AND contains_text(${property}, ${createTextLiteral(exactText)}))`;
}
