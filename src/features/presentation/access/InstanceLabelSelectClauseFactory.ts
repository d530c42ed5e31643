import { type LabeledInstances, writeLabelClause } from "#common/presentation/writeLabelClause.ts";
import type { EntoClassHierarchyInspector } from "./EntoClassHierarchyInspector.ts";
import type { TypedValueSelectClauseProps } from "./PrimitiveValue.ts";
import { createConcatenatedValueStringSelector, createRawPropertyValueSelector } from "./valueSelectors.ts";

export interface CreateInstanceLabelSelectClauseProps {
  /** What the query calls the class of the instances. */
  readonly classAlias: string;
  /** The class, when it is known, "Schema.Class". */
  readonly className?: string;
  /** Joins the parts of a label, into one text unless this says otherwise. */
  readonly selectorsConcatenator?: (
    selectors: readonly TypedValueSelectClauseProps[],
    checkSelector?: string,
  ) => string;
}

export interface InstanceLabelSelectClauseFactory {
  /** Writes an expression that gives the labels of instances. */
  createSelectClause(props: CreateInstanceLabelSelectClauseProps): Promise<string>;
}

/** Joins the parts of a label as the caller of the factory wants it. */
export function concatenate(
  { selectorsConcatenator = createConcatenatedValueStringSelector }: CreateInstanceLabelSelectClauseProps,
  selectors: readonly TypedValueSelectClauseProps[],
  checkSelector?: string,
): string {
  return selectorsConcatenator(selectors, checkSelector);
}

/** Aliases of the clauses begin with this, so that they never meet those of the query around them. */
const aliasPrefix = "ilsc_";

/** Labels any instance by its class and id, "Wall [1-2N]". */
export function createDefaultInstanceLabelSelectClauseFactory(): InstanceLabelSelectClauseFactory {
  const alias = `${aliasPrefix}c`;
  const select = (name: string) => createRawPropertyValueSelector(alias, name);
  return {
    createSelectClause: async (props) => `(
      SELECT ${concatenate(props, [
        { selector: `COALESCE(${select("DisplayLabel")}, ${select("Name")})` },
        ...createEntoInstanceIdSuffixSelectors(props.classAlias),
      ])}
      FROM [meta].[EntoClassDef] AS [${alias}]
      WHERE ${select("EntoInstanceId")} = ${createRawPropertyValueSelector(props.classAlias, "EntoClassId")}
    )`,
  };
}

const labeledClasses: readonly (readonly [className: string, instances: LabeledInstances])[] = [
  ["FundoCore.Element", "element"],
  ["FundoCore.Model", "model"],
  ["FundoCore.CodeSpec", "codeSpec"],
];

export interface FundoInstanceLabelSelectClauseFactoryProps {
  readonly classHierarchyInspector: EntoClassHierarchyInspector;
}

/** Labels instances by what people called them, as far as the query says what they are. */
export function createFundoInstanceLabelSelectClauseFactory({
  classHierarchyInspector,
}: FundoInstanceLabelSelectClauseFactoryProps): InstanceLabelSelectClauseFactory {
  const findKind = async (className: string | undefined): Promise<LabeledInstances> => {
    if (className !== undefined)
      for (const [baseClass, instances] of labeledClasses)
        if (await classHierarchyInspector.classDerivesFrom(className, baseClass)) return instances;
    return "other";
  };
  return {
    async createSelectClause(props) {
      return concatenate(props, [{ selector: writeLabelClause(props.classAlias, await findKind(props.className)) }]);
    },
  };
}

/** An id as people can read it out, " [1-2N]": the numbers of its briefcase and within that, in base 36. */
export function createEntoInstanceIdSuffixSelectors(classAlias: string): TypedValueSelectClauseProps[] {
  const id = createRawPropertyValueSelector(classAlias, "EntoInstanceId");
  return [
    { type: "String", value: " [" },
    { selector: `CAST(base36(${id} >> 40) AS TEXT)` },
    { type: "String", value: "-" },
    { selector: `CAST(base36(${id} & ((1 << 40) - 1)) AS TEXT)` },
    { type: "String", value: "]" },
  ];
}
