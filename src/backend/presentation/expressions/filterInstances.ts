import { writeLabel } from "#backend/presentation/labels/readLabels.ts";
import { entoSql, joinTexts, QueryText, writeName } from "#backend/presentation/queries/entoSql.ts";
import { findLink, findNavigationTarget } from "#backend/presentation/queries/followPath.ts";
import { countClasses, findRoot, type InstanceSet, narrow } from "#backend/presentation/queries/InstanceSet.ts";
import { type QueriedModel, writeClass, writeExactClassTest } from "#backend/presentation/queries/QueriedModel.ts";
import type { RelatedInstanceProps } from "#common/presentation/InstanceFilterDefinition.ts";
import { PresentationError } from "#common/presentation/PresentationError.ts";
import { PresentationStatus } from "#common/presentation/PresentationStatus.ts";
import { PrimitiveType } from "#schema/EntoObjects.ts";
import type { SchemaView } from "#schema/view/SchemaView.ts";
import type { SchemaViewClass } from "#schema/view/SchemaViewClass.ts";
import {
  SchemaViewNavigationProperty,
  SchemaViewPrimitiveProperty,
  type SchemaViewProperty,
  SchemaViewStructProperty,
} from "#schema/view/SchemaViewProperty.ts";
import type { ClassTest, Comparison, ExpressionNode, InstanceValue } from "./ExpressionTree.ts";
import { parseExpression } from "./parseExpression.ts";
import { writeComparison, writeContains, writeDoublesComparison } from "./writeComparison.ts";

export interface FilterNames {
  /** What aliases other than `this` mean. */
  readonly relatedInstances?: readonly RelatedInstanceProps[];
  /** The property of a field for instances of a class, by its full name. */
  readonly findField?: (name: string) => ReadonlyMap<string, SchemaViewProperty> | undefined;
}

/**
 * Leaves out the instances for which an expression doesn't hold. Comparisons of properties that an instance doesn't have
 * never hold for it.
 */
export async function filterInstances(
  model: QueriedModel,
  set: InstanceSet,
  expression: ExpressionNode,
  names: FilterNames = {},
): Promise<InstanceSet> {
  if (expression === true) return set;
  const classes = [...(await countClasses(model, set)).keys()].flatMap((name) => model.schemas.findClass(name) ?? []);
  const found = new Map<string, ClassCondition>();
  let mistake: PresentationError | undefined;
  for (const entoClass of classes) {
    try {
      const written = new FilterWriter(model, set.root, entoClass, names).write(expression);
      if (!written) continue;
      // Classes that inherit what is compared have the same condition.
      const key = JSON.stringify(written.condition);
      const same = found.get(key);
      if (same) same.classes.push(entoClass);
      else found.set(key, { ...written, classes: [entoClass] });
    } catch (error) {
      // Another class may have a property of the same name and another kind.
      if (!(error instanceof PresentationError)) throw error;
      mistake ??= error;
    }
  }
  if (mistake && found.size === 0) throw mistake;
  const conditions = Array.from(found.values(), (entry) => writeClassCondition(entry, classes));
  return narrow(set, conditions.length > 0 ? writeGroup(conditions, "OR") : entoSql`FALSE`);
}

/** What an expression means for some classes. */
interface ClassCondition {
  readonly condition: QueryText;
  /** The condition reads the instances of this class, and of all that derive from it. */
  readonly source: SchemaViewClass;
  readonly classes: SchemaViewClass[];
}

/** Leaves out the instances of other classes, for which the expression means something else. */
function writeClassCondition(
  { condition, source, classes }: ClassCondition,
  all: readonly SchemaViewClass[],
): QueryText {
  const isForAll = all.every((entoClass) => classes.includes(entoClass) || !entoClass.is(source));
  return isForAll ? condition : entoSql`(${condition} AND ${writeExactClassTest(entoSql`this`, classes)})`;
}

/** Like `filterInstances`, with the text of an expression, whose variables were replaced. */
export function filterByText(
  model: QueriedModel,
  set: InstanceSet,
  expression: string,
  names?: FilterNames,
): Promise<InstanceSet> {
  return filterInstances(model, set, parseExpression(expression), names);
}

/** Joins conditions. A query can't have long chains of operators, so many conditions become groups of groups. */
function writeGroup(conditions: readonly QueryText[], operator: "AND" | "OR"): QueryText {
  const maxLength = 100;
  if (conditions.length <= maxLength) return entoSql`(${joinTexts(conditions, ` ${operator} `)})`;
  const groups: QueryText[] = [];
  for (let start = 0; start < conditions.length; start += maxLength)
    groups.push(writeGroup(conditions.slice(start, start + maxLength), operator));
  return writeGroup(groups, operator);
}

/** Writes the condition of an expression for the instances of one class. */
class FilterWriter {
  private readonly model: QueriedModel;
  private readonly root: SchemaViewClass;
  private readonly entoClass: SchemaViewClass;
  private readonly names: FilterNames;
  /** The class that has all properties which the condition reads of `this`. */
  private source: SchemaViewClass;
  /** The joins of the aliases that are used. */
  private readonly joins = new Map<string, QueryText>();

  constructor(model: QueriedModel, root: SchemaViewClass, entoClass: SchemaViewClass, names: FilterNames) {
    this.model = model;
    this.root = root;
    this.entoClass = entoClass;
    this.names = names;
    this.source = root;
  }

  /** `undefined` when the expression holds for no instance of the class. */
  write(expression: ExpressionNode): Omit<ClassCondition, "classes"> | undefined {
    const condition = this.writeExpression(expression);
    if (!condition) return undefined;
    const { source } = this;
    if (source.idx === this.root.idx && this.joins.size === 0) return { condition, source };
    const joins = joinTexts([...this.joins.values()], "");
    const isFound = entoSql`this.EntoInstanceId IN
      (SELECT this.EntoInstanceId FROM ${writeClass(source)} this${joins} WHERE ${condition})`;
    return { condition: isFound, source };
  }

  private writeExpression(expression: ExpressionNode): QueryText | undefined {
    if (typeof expression === "boolean") return expression ? entoSql`TRUE` : undefined;
    switch (expression.kind) {
      case "group": {
        // Where a test rules the class out, the rest may not even fit it.
        if (expression.operator === "AND" && expression.members.some((member) => this.isRuledOut(member)))
          return undefined;
        const members = expression.members.map((member) => this.writeExpression(member));
        const possible = members.filter((member) => member !== undefined);
        const isPossible = expression.operator === "OR" ? possible.length > 0 : possible.length === members.length;
        return isPossible ? writeGroup(possible, expression.operator) : undefined;
      }
      case "classTest":
        return this.writeClassTest(expression);
      case "comparison":
        return this.writeComparison(expression);
    }
  }

  private isRuledOut(expression: ExpressionNode): boolean {
    if (typeof expression === "boolean" || expression.kind !== "classTest" || expression.alias !== "this") return false;
    return !this.findClasses(expression).some((entoClass) => this.entoClass.is(entoClass));
  }

  private findClasses({ classNames }: ClassTest): SchemaViewClass[] {
    return classNames.map((name) => {
      const found = this.model.schemas.findClass(name);
      if (!found) throw new PresentationError(PresentationStatus.Error, `Unknown class "${name}"`);
      return found;
    });
  }

  private writeClassTest(test: ClassTest): QueryText | undefined {
    if (this.isRuledOut(test)) return undefined;
    const { alias } = test;
    const classes = this.findClasses(test);
    const instance = alias === "this" ? entoSql`this` : this.joinRelated(alias).alias;
    return entoSql`${instance}.EntoClassId IS (${joinTexts(classes.map(writeClass), ",")})`;
  }

  private writeComparison({ left, operator, right }: Comparison): QueryText | undefined {
    if (left.kind !== "doubles") return this.writeValueComparison(left, operator, right);
    const found = this.findValue(left.value);
    return found && writeComparison(writeDoublesComparison(found.value, left.number), operator, right);
  }

  private writeValueComparison(
    left: InstanceValue,
    operator: Comparison["operator"],
    constant: Comparison["right"],
  ): QueryText | undefined {
    if (left.kind === "label") return writeComparison(writeLabel(this.root), operator, constant);
    const found = this.findValue(left);
    if (!found) return undefined;
    const { value, property } = found;
    if (operator === "~" && property instanceof SchemaViewNavigationProperty)
      return writeTargetContains(value, property, String(constant));
    return writeComparison(value, operator, constant, property);
  }

  /** `undefined` when the class doesn't have the property. */
  private findValue(left: InstanceValue): FoundValue | undefined {
    if (left.kind === "label") return { value: writeLabel(this.root), property: undefined };
    if (left.kind === "field") {
      const properties = this.names.findField?.(left.name);
      if (!properties) throw new PresentationError(PresentationStatus.Error, `Unknown field "${left.name}"`);
      const property = properties.get(this.entoClass.fullName);
      return property && { value: this.readOwn(property), property };
    }
    const { alias, names } = left;
    const [name, ...members] = names;
    const related = alias === "this" ? undefined : this.joinRelated(alias);
    const property = (related?.entoClass ?? this.entoClass).getProperty(name);
    if (!property) {
      checkProperty(this.model.schemas, name);
      return undefined;
    }
    const value = related ? entoSql`${related.alias}.${writeName(property.name)}` : this.readOwn(property);
    return findMember({ value, property }, members);
  }

  /** Writes a property of `this`, and has the query read a class that has it. */
  private readOwn(property: SchemaViewProperty): QueryText {
    const owner = property.class;
    if (owner && !this.source.is(owner)) this.source = owner.is(this.source) ? owner : this.entoClass;
    return entoSql`this.${writeName(property.name)}`;
  }

  /** Joins the instances of an alias. Without one, all that is compared is missing. */
  private joinRelated(alias: string): { readonly alias: QueryText; readonly entoClass: SchemaViewClass } {
    const index = this.names.relatedInstances?.findIndex((instance) => instance.alias === alias) ?? -1;
    const steps = this.names.relatedInstances?.at(index)?.pathFromSelectToPropertyClass ?? [];
    const entoClass = this.model.schemas.findClass(steps.at(-1)?.targetClassName ?? "");
    if (index < 0 || !entoClass) throw new PresentationError(PresentationStatus.Error, `Unknown alias "${alias}"`);
    const name = new QueryText(`related${index}`);
    if (this.joins.has(alias)) return { alias: name, entoClass };

    // Inner joins first: what leads to instances of other classes is no missing instance.
    let joins = entoSql``;
    let previous = entoSql`start.EntoInstanceId`;
    for (const [number, { relationshipName, isForwardRelationship }] of steps.entries()) {
      const relationship = this.model.schemas.findClass(relationshipName);
      if (!relationship)
        throw new PresentationError(PresentationStatus.Error, `Unknown relationship "${relationshipName}"`);
      const direction = isForwardRelationship ? "Forward" : "Backward";
      const link = findLink(relationship, direction, new QueryText(`link${number}`), previous);
      joins = entoSql`${joins} JOIN ${link.join}`;
      previous = link.to;
    }
    const pair = new QueryText(`pair${index}`);
    joins = entoSql` LEFT JOIN (SELECT start.EntoInstanceId origin, target.EntoInstanceId id
      FROM ${writeClass(this.root)} start${joins} JOIN ${writeClass(entoClass)} target ON target.EntoInstanceId=${previous}) ${pair}
      ON ${pair}.origin=this.EntoInstanceId LEFT JOIN ${writeClass(entoClass)} ${name} ON ${name}.EntoInstanceId=${pair}.id`;
    this.joins.set(alias, joins);
    return { alias: name, entoClass };
  }
}

interface FoundValue {
  readonly value: QueryText;
  /** `undefined` for anything that isn't a property by itself. */
  readonly property: SchemaViewProperty | undefined;
}

/** Goes into a struct, point or navigation property. */
function findMember({ value, property }: FoundValue, [name, ...rest]: readonly string[]): FoundValue {
  if (name === undefined) return { value, property };
  if (property instanceof SchemaViewStructProperty) {
    const member = property.structClass?.getProperty(name);
    if (member) return findMember({ value: entoSql`${value}.${writeName(member.name)}`, property: member }, rest);
  }
  if (rest.length === 0 && property instanceof SchemaViewNavigationProperty && /^id$/i.test(name))
    return { value, property };
  const isPoint = property instanceof SchemaViewPrimitiveProperty && pointTypes.has(property.primitiveType);
  if (rest.length === 0 && isPoint && /^[xyz]$/i.test(name))
    return { value: entoSql`${value}.${writeName(name)}`, property: undefined };
  throw new PresentationError(PresentationStatus.Error, `"${property?.name ?? name}" has no member "${name}"`);
}

const pointTypes: ReadonlySet<number> = new Set([PrimitiveType.Point2d, PrimitiveType.Point3d]);

/** A class that lacks a property is nothing wrong; a name that no class has is. */
function checkProperty({ data: { propDefs, lowerStrings } }: SchemaView, name: string): void {
  const lowerName = name.toLowerCase();
  if (!propDefs.some(({ nameStringIdx }) => lowerStrings[nameStringIdx] === lowerName))
    throw new PresentationError(PresentationStatus.Error, `Unknown property "${name}"`);
}

/** Writes the condition that the label of the instance which a property leads to contains a text. */
function writeTargetContains(value: QueryText, property: SchemaViewNavigationProperty, text: string): QueryText {
  const target = findNavigationTarget(property);
  if (!target) return entoSql`FALSE`;
  const root = findRoot(target);
  return entoSql`${value} IN (SELECT this.EntoInstanceId FROM ${writeClass(root)} this
    WHERE ${writeContains(writeLabel(root), text)})`;
}
