/*
 * Checks filter expressions and rule conditions by the number of instances they leave. Expected
 * numbers come from queries of the model in `query` or, for random filters, from predicates
 * applied to each machine in memory. `count` sends an expression with the ruleset `parts` and lets
 * a caller replace pieces of the request, which the tests on variables and conditions use. Further
 * tests cover refused input, the order in which variable values win, and rules that a condition
 * switches off.
 */
import { describe, expect, onTestFinished, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { PresentationRpcImpl } from "#backend/presentation/PresentationRpcImpl.ts";
import { RulesetVariables } from "#backend/presentation/RulesetVariables.ts";
import { openPlant } from "#backend/presentation/testing/openPlant.ts";
import { findPart, openSample } from "#backend/sample/testing/openSample.ts";
import type { RelatedInstanceProps } from "#common/presentation/InstanceFilterDefinition.ts";
import type { PresentationRequest } from "#common/presentation/PresentationRequests.ts";
import { PresentationStatus } from "#common/presentation/PresentationStatus.ts";
import { quoteExpressionText } from "#common/presentation/quoteExpressionText.ts";
import type { ContentRule, Ruleset } from "#common/presentation/Ruleset.ts";
import type { RulesetVariable } from "#common/presentation/RulesetVariable.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";

const rpc = new PresentationRpcImpl();
const parts: Ruleset = {
  id: "parts",
  rules: [
    {
      ruleType: "Content",
      specifications: [
        {
          specType: "ContentInstancesOfSpecificClasses",
          classes: { schemaName: "SampleBuilding", classNames: ["Part"], arePolymorphic: true },
        },
      ],
    },
  ],
};

/** How many parts an expression leaves. */
async function count(
  db: VarnixDb,
  expression: string,
  request: PresentationRequest = {},
  relatedInstances: readonly RelatedInstanceProps[] = [],
): Promise<number | undefined> {
  // `selectClassName` names Wall, yet slabs and pipes are counted as well: the first case below
  // expects walls and slabs. The rule sets the classes, and the filter only thins them out.
  const descriptor = { instanceFilter: { expression, selectClassName: "SampleBuilding:Wall", relatedInstances } };
  const keys = { instanceKeys: [], nodeKeys: [] };
  const { result } = await rpc.getContentSetSize(db.getRpcProps(), {
    rulesetOrId: parts,
    keys,
    descriptor,
    ...request,
  });
  return result;
}

const material: RelatedInstanceProps = {
  alias: "material",
  pathFromSelectToPropertyClass: [
    {
      sourceClassName: "FundoCore:PhysicalElement",
      targetClassName: "Generic:PhysicalMaterial",
      relationshipName: "FundoCore:PhysicalElementIsOfPhysicalMaterial",
      isForwardRelationship: false,
    },
  ],
};

/** The parts that a query of the model itself finds. */
function query(db: VarnixDb, from: string, where: string): number {
  return db.queryEntityIds({ from: `SampleBuilding.${from}`, where }).size;
}

describe("a filter", () => {
  // Each row has an expression and the queries whose results add up to its expected number. No
  // part may be found by two of them: in the case with `this.FireRating <> NULL OR this.Storey =
  // 4` the second query leaves out storey 4, which the first has counted.
  test.each<[string, ...[from: string, where: string][]]>([
    ["this.Thickness > 0.2", ["Wall", "Thickness>0.2"], ["Slab", "Thickness>0.2"]],
    ["this.Thickness > 0.2 AND this IS (SampleBuilding.Wall)", ["Wall", "Thickness>0.2"]],
    ["this IS (SampleBuilding:Wall, SampleBuilding.Slab)", ["Wall", "TRUE"], ["Slab", "TRUE"]],
    ["this.FireRating = NULL", ["Wall", "FireRating IS NULL"]],
    [
      "this.FireRating <> NULL OR this.Storey = 4",
      ["Part", "Storey=4"],
      ["Wall", "FireRating IS NOT NULL AND Storey<>4"],
    ],
    ["this.IsLoadBearing = TRUE", ["Wall", "IsLoadBearing"]],
    ["(CompareDoubles(this.Origin.x, 0.15000000000000002) = 0)", ["Part", "Origin.X BETWEEN 0.149 AND 0.151"]],
    ["CompareDoubles(this.Thickness, 0.2999) > 0", ["Wall", "Thickness>0.2999"], ["Slab", "Thickness>0.2999"]],
    ['this.Maker.Name ~ "NORTH"', ["Pipe", "Maker.Name LIKE '%north%'"]],
    ['this.InstalledOn >= "2024-05-01T00:00:00Z"', ["Part", "InstalledOn>='2024-05-01'"]],
    ["this.Storey = (1, 2)", ["Part", "Storey IN (1,2)"]],
    [
      'material.Density > 2000 AND material.CodeValue = "Concrete"',
      [
        "Part",
        "PhysicalMaterial.Id IN (SELECT EntoInstanceId FROM Generic.PhysicalMaterial WHERE CodeValue='Concrete')",
      ],
    ],
  ])("%s", async (expression, ...parts) => {
    const db = openSample();
    const expected = parts.reduce((sum, [from, where]) => sum + query(db, from, where), 0);
    // Without this, a filter that finds nothing would pass wherever the sample has nothing to
    // find.
    expect(expected).toBeGreaterThan(0);
    expect(await count(db, expression, {}, [material])).toBe(expected);
  });

  test("compares ids in hexadecimal, as decimal numbers and as texts", async () => {
    const db = openSample();
    const { model } = db.elements.getElementProps(findPart(db, "Roof"));
    const expected = query(db, "Part", `Model.Id=${model}`);
    for (const id of [model, String(BigInt(model)), `"${model}"`])
      expect(await count(db, `this.Model = ${id}`)).toBe(expected);
    // Beyond what a number can hold exactly.
    expect(await count(db, "this.Model = 9007199254740993")).toBe(0);
  });

  test("finds elements by a part of their GUID, as people read it", async () => {
    const db = openSample();
    const federationGuid = "6f9619ff-8b86-4011-b42d-00c04fc964ff";
    withEditTxn(db, (txn) => txn.updateElement({ id: findPart(db, "Roof"), federationGuid }));
    // The search text is in capitals and runs across a hyphen, so it matches only if the written
    // form of the GUID is compared, regardless of case.
    expect(await count(db, 'this.FederationGuid ~ "8B86-4011"')).toBe(1);
  });

  test("finds a chosen date also where another program has stored a finer time", async () => {
    const db = openSample();
    const wall = findPart(db, "Wall 1.1");
    const time = "2024-03-01T13:37:22.123Z";
    withEditTxn(db, (txn) => txn.updateElement({ id: wall, installedOn: time } as object));
    const [[table]] = db.nativeDb.connection.readRows(
      "SELECT TableName FROM ento_Map WHERE Path='InstalledOn' LIMIT 1",
    );
    // If the column counts days, 3e-9 is about 0.26 milliseconds: less than a text with three
    // decimals can express, yet enough to break an exact comparison.
    db.nativeDb.connection.write(`UPDATE ${table} SET InstalledOn=InstalledOn+3e-9 WHERE Id=?`, BigInt(wall));
    db.nativeDb.connection.save();
    expect(await count(db, `this.InstalledOn = ("${time}")`)).toBe(1);
  });

  // Wildcards and quotes have to be taken literally. A `%` read as a wildcard would match other
  // labels too, and the count would exceed 1.
  test.each(["ÜBER", "%", "_", "\\", '"', "' OR '1'='1"])("finds %s only in labels that have it", async (text) => {
    const db = openSample();
    withEditTxn(db, (txn) => txn.updateElement({ id: findPart(db, "Wall 1.1"), userLabel: `a über ${text} b` }));
    expect(await count(db, `this.UserLabel ~ ${quoteExpressionText(text)}`)).toBe(1);
  });

  // Each refusal must name its cause, so the message is matched besides the status. The cases
  // reach from SQL that the expression language doesn't have to names that the classes don't have.
  test.each([
    ["this.Storey = 1) OR (1=1", /end instead of "\)"/],
    ["this.Storey = 1; DELETE", /unexpected ";"/],
    ["this.Storey = 1 UNION SELECT 1", /instead of "UNION"/],
    ["this.[Storey] = 1", /name of a property/],
    ["this.Storey IN (1)", /operator/],
    ["this.Storey = Thickness", /a value instead of "Thickness"/],
    ["this.Nonsense = 1", /Unknown property "Nonsense"/],
    ["other.Storey = 1", /Unknown alias "other"/],
    ['this.InstalledOn > "soon"', /"soon" is no date/],
  ])("refuses %s", async (expression, message) => {
    await expect(count(openSample(), expression)).rejects.toMatchObject({
      errorNumber: PresentationStatus.Error,
      message: expect.stringMatching(message),
    });
  });

  test("refuses a tower of parentheses, and takes a list of a thousand comparisons", async () => {
    const db = openSample();
    // Ten thousand open parentheses have to end in a message, not in an overflow of the call
    // stack.
    await expect(count(db, `${"(".repeat(10_000)}this.Storey = 1`)).rejects.toThrow("fewer parentheses");
    // Joined by OR, these 2000 comparisons cover storeys 0 to 1999, so they should find just what
    // `Storey>=0` finds. A flat list of this length must not hit the limit on nesting.
    const storeys = Array.from({ length: 2000 }, (_, storey) => `this.Storey = ${storey}`);
    expect(await count(db, storeys.join(" OR "))).toBe(query(db, "Part", "Storey>=0"));
  });
});

test.each([1, 2])("random filters find what a look at each instance finds (machines %d)", async (seed) => {
  const { db, ids, close } = openPlant(300, seed);
  onTestFinished(close);
  const random = seededRandom(seed);
  const pick = <T>(list: readonly T[]): T => list[random.integer(0, list.length - 1)];
  type Machine = Record<string, unknown> & { readonly classFullName: string };
  // The text goes to the backend, and the function says what the same filter means for one machine
  // in memory. Both are built side by side from the same picks.
  type Filter = readonly [text: string, holdsFor: (machine: Machine) => boolean];
  const operators: Record<string, (a: number, b: number) => boolean> = {
    "=": (a, b) => a === b,
    "<>": (a, b) => a !== b,
    ">": (a, b) => a > b,
    ">=": (a, b) => a >= b,
    "<": (a, b) => a < b,
    "<=": (a, b) => a <= b,
  };
  const numbers = { Weight: [0, 0.1, 1e12], State: [1, 2], Rating: [0, 7], Length: [0, 3], Voltage: [230, 400] };
  const createTest = (): Filter => {
    const name = pick(Object.keys(numbers) as (keyof typeof numbers)[]);
    // Works because these names are single words: `Weight` becomes `weight`. `GroupBy` would need
    // `groupBy` and is read separately.
    const read = (machine: Machine) => machine[name.toLowerCase()];
    const [number, other] = [pick(numbers[name]), pick(numbers[name])];
    const operator = pick(Object.keys(operators));
    const className = pick(["Pump", "Valve", "Motor3", "Machine"]);
    const text = pick(["SS", "gr", "%", "'", '"']);
    return pick<Filter>([
      [
        `this.${name} ${operator} ${number}`,
        (machine) => {
          // A machine without a value fails each comparison with a number, `<>` included. Between
          // constants it's different: `NULL <> 7` holds, as a test further down expects.
          const value = read(machine);
          return typeof value === "number" && operators[operator](value, number);
        },
      ],
      [
        `this.${name} = (${number}, ${other})`,
        (machine) => [number, other].includes(Number(read(machine) ?? Number.NaN)),
      ],
      [`this.${name} <> NULL`, (machine) => read(machine) !== undefined],
      [`this.Weight = NULL`, ({ weight }) => weight === undefined],
      [
        `this IS (Plant.${className})`,
        ({ classFullName }) => className === "Machine" || classFullName.includes(className),
      ],
      [
        `this.GroupBy ~ ${quoteExpressionText(text)}`,
        ({ groupBy = "" }) => String(groupBy).toLowerCase().includes(text.toLowerCase()),
      ],
      [`this.IsSpare = TRUE`, ({ isSpare }) => isSpare === true],
      [`${number} ${operator} ${other}`, () => operators[operator](number, other)],
      [`NULL = ${number}`, () => false],
      [`NULL <> ${number}`, () => true],
      [`NULL < ${number}`, () => false],
      [`${number} = (${other}, 7)`, () => [other, 7].includes(number)],
      [`"A ss" ~ ${quoteExpressionText(text)}`, () => text === "SS"],
    ]);
  };
  // AND binds more tightly than OR. `b` stands without parentheses, so the two shapes check that
  // `a AND b OR c` is read as `(a AND b) OR c`, and `b OR a AND c` as `b OR (a AND c)`. `a` and
  // `c` lose one level with each call, down to a single test at depth 0.
  const createFilter = (depth: number): Filter => {
    if (depth === 0) return createTest();
    const [a, b, c] = [createFilter(depth - 1), createTest(), createFilter(depth - 1)];
    return pick<Filter>([
      [`(${a[0]}) AND ${b[0]} OR (${c[0]})`, (machine) => (a[1](machine) && b[1](machine)) || c[1](machine)],
      [`${b[0]} OR (${a[0]}) AND (${c[0]})`, (machine) => b[1](machine) || (a[1](machine) && c[1](machine))],
    ]);
  };

  const machines = ids.map((id) => db.elements.getElementProps(id) as unknown as Machine);
  const classes = { schemaName: "Plant", classNames: ["Machine"], arePolymorphic: true };
  // Depths 0 to 2 and two ways to filter make six combinations, so each comes up in 10 of the 60
  // rounds.
  for (let round = 0; round < 60; round++) {
    const [expression, holdsFor] = createFilter(round % 3);
    // Rules filter as people do.
    const isInRule = round % 2 === 0;
    const specType = "ContentInstancesOfSpecificClasses";
    const specification = { specType, classes, ...(isInRule && { instanceFilter: expression }) } as const;
    const { result } = await rpc.getContentSetSize(db.getRpcProps(), {
      rulesetOrId: { id: "machines", rules: [{ ruleType: "Content", specifications: [specification] }] },
      keys: { instanceKeys: [], nodeKeys: [] },
      ...(!isInRule && { descriptor: { instanceFilter: { expression, selectClassName: "Plant:Machine" } } }),
    });
    // No result counts as 0 machines. The expression is the message on failure, since it differs
    // from round to round.
    expect(result ?? 0, expression).toBe(machines.filter(holdsFor).length);
  }
});

test("reads variables of the request before those of the client, and these before the ruleset's own", async () => {
  const db = openSample();
  const storey = (value: number): RulesetVariable => ({ id: "storey", type: "int", value });
  // The test never hands this object to `rpc`. Its values must still reach the requests, by the
  // ids of client and ruleset.
  const variables = new RulesetVariables();
  const rulesetOrId = { ...parts, vars: [storey(1)] };
  const read = (request: PresentationRequest = {}) =>
    count(db, 'this.Storey = Variable("storey")', { rulesetOrId, clientId: "page", ...request });
  const partsOf = (value: number) => query(db, "Part", `Storey=${value}`);

  expect(await read()).toBe(partsOf(1));
  // The page now gets 2 while another client still gets the ruleset's 1, and the 4 sent with a
  // request wins over both.
  await variables.setRulesetVariable({ clientId: "page", rulesetId: parts.id, variable: storey(2) });
  expect(await read()).toBe(partsOf(2));
  expect(await read({ clientId: "other page" })).toBe(partsOf(1));
  expect(await read({ rulesetVariables: [storey(4)] })).toBe(partsOf(4));
  await variables.unsetRulesetVariable({ clientId: "page", rulesetId: parts.id, variableId: "storey" });
  expect(await read()).toBe(partsOf(1));
});

// An unset variable turns the first condition off. In the third case the unknown name is refused
// even though the left side of an AND might settle it. In the fourth, a doubled quote within a
// text stands for one, so the left side holds.
test.each([
  ['Variable("isOn")', [{ id: "isOn", type: "bool", value: true }], true],
  ['Variable("isOn")', [], false],
  ['Variable("name") ~ "b c" AND NOT_A_PROPERTY', [], "error"],
  ['Variable("name") = "a ""b""" OR 1 > 2', [{ id: "name", type: "string", value: 'a "b"' }], true],
] as const)("applies a rule with the condition %s for the variables %o", async (condition, vars, expected) => {
  const ruleset: Ruleset = { id: "conditional", vars, rules: [{ ...parts.rules[0], condition } as ContentRule] };
  const found = count(openSample(), "this.Storey = 1", { rulesetOrId: ruleset });
  // A rule that doesn't apply leaves the result undefined, which is not the same as 0 parts.
  if (expected === "error") await expect(found).rejects.toMatchObject({ errorNumber: PresentationStatus.Error });
  else expect((await found) !== undefined).toBe(expected);
});
