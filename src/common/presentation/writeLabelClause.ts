/** The kinds of instances that have labels of their own. */
export type LabeledInstances = "element" | "model" | "codeSpec" | "other";

/**
 * Writes the EntoSql expression for what instances are called. Elements have their user label or else their code, models
 * what the modelled element has. Without a text of its own an instance is called by its class and id: "Wall [1-2N]".
 */
export function writeLabelClause(classAlias: string, instances: LabeledInstances): string {
  const alias = `[${classAlias}]`;
  switch (instances) {
    case "element":
      return `COALESCE(NULLIF(${alias}.[UserLabel], ''), NULLIF(${alias}.[CodeValue], ''), ${writeClassAndId(alias)})`;
    case "model":
      return `(SELECT ${writeLabelClause("label_e", "element")} FROM [FundoCore].[Element] [label_e]
        WHERE [label_e].[EntoInstanceId] = ${alias}.[ModeledElement].[Id])`;
    case "codeSpec":
      return `COALESCE(NULLIF(${alias}.[Name], ''), ${writeClassAndId(alias)})`;
    case "other":
      return writeClassAndId(alias);
  }
}

/** The two numbers are those of the briefcase and within it, in base 36. */
function writeClassAndId(alias: string): string {
  const id = `${alias}.[EntoInstanceId]`;
  const idText = `base36(${id} >> 40) || '-' || base36(${id} & ((1 << 40) - 1))`;
  return `(SELECT COALESCE([label_c].[DisplayLabel], [label_c].[Name]) || ' [' || ${idText} || ']'
    FROM [meta].[EntoClassDef] [label_c] WHERE [label_c].[EntoInstanceId] = ${alias}.[EntoClassId])`;
}
