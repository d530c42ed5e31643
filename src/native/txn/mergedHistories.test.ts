/*
 * Plays random histories of two copies of a model and checks that merging keeps them sound and
 * makes them equal. Each `Copy` edits its own file, pulls the changesets in a shared history and
 * pushes its own as the next one. A third file, `pushed`, takes in the history alone and shows
 * what a copy has to contain apart from its local transactions. All choices come from one
 * generator, so a seed repeats the same run as long as the calls to it keep their number and
 * order.
 */
import { copyFileSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { ChangesetFileProps } from "#common/element/ChangesetProps.ts";
import { DbConflictResolution } from "#core/database/DbConflictResolution.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { createModelFile } from "#native/createModelFile.ts";
import { checkIntegrity } from "#native/entosql/checkIntegrity.ts";
import { QvfDb } from "#native/QvfDb.ts";
import { elementRow } from "#native/qvf/instances/testing/building.ts";
import { readContent } from "./testing/modelContent.ts";
import { readWithoutTxns, redo, undo } from "./testing/undo.ts";

type Random = (count: number) => number;

/**
 * A multiplicative generator: seed 0 starts with state 1, the first step makes it 48271, and
 * `random(12)` then gives 48271 % 12 = 7. The state must not be 0, where it would stay, and the
 * products remain small enough to be exact in a double. `count` has to be above 0.
 */
function randomFrom(seed: number): Random {
  let state = seed * 7919 + 1;
  return (count) => {
    state = (state * 48271) % 0x7fffffff;
    return state % count;
  };
}

/** A copy of a model whose owner does something at random, as far as the file allows it. */
class Copy {
  readonly db = new QvfDb();
  /** The elements that listeners were told of. */
  readonly told = new Set<Id64String>();
  private readonly random: Random;
  private serial = 0;

  constructor(path: string, briefcaseId: number, random: Random) {
    this.random = random;
    this.db.openVarnix(path, OpenMode.ReadWrite);
    this.db.resetBriefcaseId(briefcaseId);
  }

  /** Listens to what happens. With `isAsked`, somebody decides on clashes at random. */
  listen(isAsked: boolean): void {
    // Runs inside the callbacks, for the copy's own commits as well as for merged changes, so the
    // test clears `told` before the merge it wants to look at.
    const note = () => {
      for (const { id } of this.db.txns.readChangedEntities("Element")) this.told.add(id);
    };
    this.db.txns.database = {
      onChangesetConflict: () => (isAsked && this.random(2) === 0 ? DbConflictResolution.Skip : undefined),
      txns: { _onCommitted: note, _onChangesApplied: note },
    };
  }

  readElements(): Map<Id64String, string> {
    const rows = this.db.connection.readRows("SELECT format('0x%x',Id),* FROM fundo_Element");
    return new Map(rows.map(([id, ...row]) => [String(id), row.join()]));
  }

  /**
   * The order makes the choice depend on the content and the generator alone. Without rows it
   * gives 0x1 and draws no number; when the file refuses what is then done with 0x1, `edit` goes
   * on. The query has to have a column `Id`.
   */
  private pick(sql: string): Id64String {
    const rows = this.db.connection.readRows(`${sql} ORDER BY Id`);
    return rows.length > 0 ? `0x${BigInt(rows[this.random(rows.length)][0] as bigint).toString(16)}` : "0x1";
  }

  private pickElement(): Id64String {
    return this.pick("SELECT Id FROM fundo_Element WHERE Id>0x10");
  }

  private pickPart(): Id64String {
    return this.pick("SELECT Id FROM fundo_GeometricElement3d");
  }

  private pickCategory(): Id64String {
    return this.pick("SELECT Id FROM fundo_Element WHERE CodeValue LIKE 'Category%' AND ParentId IS NULL");
  }

  private pickModel(): Id64String {
    return this.pick("SELECT Id FROM fundo_Model WHERE Id>1");
  }

  /** Few codes, so that both copies often want the same one. */
  private get code(): string {
    return `Code ${this.random(8)}`;
  }

  /**
   * `members` come last, so that a child can replace the model drawn here with that of its parent.
   */
  private insertPart(members: object = {}): Id64String {
    const place = { model: this.pickModel(), category: this.pickCategory() };
    const geometry = this.random(2) === 0 ? { geom: [{ lineSegment: [[this.random(99), 0, 0]] }] } : {};
    const code = this.random(2) === 0 ? this.code : undefined;
    return this.db.elements.insert(elementRow("Generic:PhysicalObject", code, { ...place, ...geometry, ...members }));
  }

  /**
   * Goes from the bottom up: children, then the top elements of the model that has this id, then
   * that model, and the element last. An element that lies in the model of its own id is left out,
   * or the recursion would never end. If the file refuses a step, the deletions before it stay.
   */
  private deleteTree(id: Id64String): void {
    const { db } = this;
    for (const [child] of db.connection.readRows("SELECT Id FROM fundo_Element WHERE ParentId=?", BigInt(id)))
      this.deleteTree(`0x${(child as bigint).toString(16)}`);
    for (const [part] of db.connection.readRows(
      "SELECT Id FROM fundo_Element WHERE ModelId=? AND ParentId IS NULL AND Id<>ModelId",
      BigInt(id),
    ))
      this.deleteTree(`0x${(part as bigint).toString(16)}`);
    if (db.connection.readRow("SELECT 1 FROM fundo_Model WHERE Id=?", BigInt(id))) db.models.delete(id);
    db.elements.delete(id);
  }

  /**
   * `edit` draws from these with equal odds, so an action listed twice, like the first, comes up
   * twice as often.
   */
  private readonly actions: readonly (() => void)[] = [
    () => void this.insertPart(),
    () => void this.insertPart(),
    () => {
      // The child goes into the model of its parent, as `findFaults` demands.
      const parent = this.pickPart();
      const model = this.pick(`SELECT ModelId AS Id FROM fundo_Element WHERE Id=${BigInt(parent)}`);
      this.insertPart({ parent: { id: parent }, model });
    },
    () => {
      const name = `Building ${this.random(4)}`;
      const id = this.db.elements.insert(elementRow("FundoCore:PhysicalPartition", name));
      this.db.models.insert({ classFullName: "FundoCore:PhysicalModel", modeledElement: { id } });
    },
    () => void this.db.elements.insert(elementRow("FundoCore:SpatialCategory", `Category ${this.random(4)}`)),
    () =>
      void this.db.aspects.insert({
        classFullName: "FundoCore:ChannelRootAspect",
        element: { id: this.pickElement() },
      }),
    () => {
      const classFullName = ["FundoCore:ElementRefersToElements", "FundoCore:ElementGroupsMembers"][this.random(2)];
      this.db.relationships.insert({ classFullName, sourceId: this.pickElement(), targetId: this.pickElement() });
    },
    () => this.db.elements.update({ id: this.pickElement(), userLabel: `Label ${this.random(99)}` }),
    () => this.db.elements.update({ id: this.pickPart(), codeValue: this.code } as never),
    () => this.db.elements.update({ id: this.pickPart(), category: this.pickCategory() } as never),
    () => this.db.elements.update({ id: this.pickPart(), parent: { id: this.pickPart() } }),
    () => this.db.elements.update({ id: this.pickPart(), model: this.pickModel() }),
    () => this.db.elements.delete(this.pickElement()),
    () => this.deleteTree(this.pickElement()),
    () => this.deleteTree(this.pickModel()),
    () => this.exchangeCodes(),
    () => this.db.saveChanges(),
    () => {
      this.db.saveChanges();
      undo(this.db, 1 + this.random(2));
      if (this.random(2) === 0) redo(this.db);
    },
  ];

  /**
   * One element gives up its code first, so that two never hold the same. With codes 1 and 5 the
   * steps are: none and 5, none and 1, 5 and 1. A save in between, in half of the cases, spreads
   * the exchange over two transactions.
   */
  private exchangeCodes(): void {
    const [one, other] = [this.pickPart(), this.pickPart()];
    const codeOf = (id: Id64String) =>
      this.db.connection.readRow("SELECT CodeValue FROM fundo_Element WHERE Id=?", BigInt(id))?.[0];
    const codes = [codeOf(one), codeOf(other)];
    this.db.elements.update({ id: one, codeValue: null } as never);
    this.db.elements.update({ id: other, codeValue: codes[0] } as never);
    if (this.random(2) === 0) this.db.saveChanges();
    this.db.elements.update({ id: one, codeValue: codes[1] } as never);
  }

  edit(): void {
    // Does 1 to 12 actions, since a draw of 0 still runs once.
    for (let count = this.random(12); count >= 0; count--)
      try {
        this.actions[this.random(this.actions.length)]();
      } catch {
        // What the file refuses is no part of the history.
      }
    this.db.saveChanges();
  }

  /** Merges changesets. Where others have taken a code, it gives its own element another one, as a person would. */
  pull(history: readonly ChangesetFileProps[]): void {
    const { db } = this;
    for (let attempt = 0; ; attempt++)
      try {
        db.changesets.beginMerge();
        // `history[0]` has index 1, so a copy at index 3 goes on with `history[3]`, which is
        // changeset 4. Each attempt reads the index again.
        for (const props of history.slice(db.getCurrentChangeset().index)) db.applyChangeset(props);
        db.changesets.endMerge();
        return;
      } catch (error) {
        // Relies on the wording of the error. Any other error ends the test, and so does a clash
        // after more than 50 repairs.
        const id = /give the element (0x[0-9a-f]+) another/.exec(String(error))?.[1];
        if (attempt > 50 || id === undefined) throw error;
        const sql = "SELECT 1 FROM fundo_Element WHERE Id=?";
        // The element may be one that has gone since; then another one has its code.
        if (!db.connection.readRow(sql, BigInt(id))) throw error;
        // The briefcase id and the serial keep the two copies from choosing the same code again:
        // the first one of copy 2 is `Own 2 1`.
        db.elements.update({ id, codeValue: `Own ${db.ids.briefcaseId} ${++this.serial}` } as never);
        db.saveChanges("Another code");
      }
  }
}

function findFaults(db: QvfDb): unknown[] {
  const faults: unknown[] = [...checkIntegrity(db)].filter(([, result]) => result !== 1n).map(([name]) => name);
  const { connection } = db;
  if (
    connection.readRow("SELECT 1 FROM fundo_Element c JOIN fundo_Element p ON p.Id=c.ParentId AND p.ModelId<>c.ModelId")
  )
    faults.push("a child in another model than its parent");
  // Walks down from the elements without a parent. Elements that are their own ancestors are never
  // reached: if two of ten are each other's parents, the tree counts 8 instead of 10.
  const roots = `WITH RECURSIVE tree(Id) AS (SELECT Id FROM fundo_Element WHERE ParentId IS NULL
    UNION SELECT e.Id FROM fundo_Element e JOIN tree t ON e.ParentId=t.Id) SELECT count(*) FROM tree`;
  if (connection.readRow(roots)?.[0] !== connection.readRow("SELECT count(*) FROM fundo_Element")?.[0])
    faults.push("elements below themselves");
  return faults;
}

test.each([0, 1, 2, 3, 4, 75])(
  "two copies that change the same things at random stay sound, and end up equal (%i)",
  (seed) => {
    const folder = mkdtempSync(join(tmpdir(), "histories-"));
    const random = randomFrom(seed);
    const paths = ["one.qvf", "two.qvf"].map((name) => join(folder, name));
    createModelFile(paths[0], { rootSubject: { name: "Site" } });
    for (const path of [paths[1], join(folder, "pushed.qvf")]) copyFileSync(paths[0], path);
    const copies = paths.map((path, i) => new Copy(path, i + 2, random));
    const pushed = new QvfDb();
    pushed.openVarnix(join(folder, "pushed.qvf"), OpenMode.ReadWrite);
    const history: ChangesetFileProps[] = [];
    // Whether or not the copy hears of the arrival, the changeset is in the history, so a later
    // pull may have to deal with the copy's own changes.
    const push = ({ db }: Copy) => {
      if (!db.txns.hasPendingTxns) return;
      const index = history.length + 1;
      const props = db.changesets.createChangeset(join(folder, `${index}.changes`), "");
      history.push({ ...props, index, pushDate: "", userCreated: "" });
      // The news of the arrival may get lost.
      if (random(4) > 0) db.changesets.changesetPushed(index);
    };
    // Seeds 0, 3 and 75 have somebody decide on clashes; with the others the handler leaves them
    // undecided.
    for (const copy of copies) copy.listen(seed % 3 === 0);
    for (let round = 0; round < 12; round++)
      for (const copy of copies) {
        copy.edit();
        // In a third of the turns the copy neither pulls nor pushes, so its local transactions
        // pile up and the next merge has more to reconcile.
        if (random(3) === 0) continue;
        const before = copy.readElements();
        copy.told.clear();
        copy.pull(history);
        expect(findFaults(copy.db), `round ${round}`).toEqual([]);
        const after = copy.readElements();
        // Ids from both sides, so that elements the merge deleted or added count as changed too.
        // Listeners must have been told of each.
        const changed = [...before.keys(), ...after.keys()].filter((id) => before.get(id) !== after.get(id));
        expect(changed.filter((id) => !copy.told.has(id))).toEqual([]);
        // Has to come before the push: afterwards the history may hold a changeset that `pushed`
        // lacks, and the contents would not compare.
        for (const props of history.slice(pushed.getCurrentChangeset().index)) pushed.applyChangeset(props);
        expect(readWithoutTxns(copy.db)).toEqual(readContent(pushed.connection));
        push(copy);
      }
    // Two turns for each copy: in the first, copy one can't see yet what copy two is about to
    // push.
    for (const copy of [...copies, ...copies]) {
      copy.pull(history);
      push(copy);
      copy.pull(history);
    }
    // Copy two had the last turn and may have pushed in it.
    copies[0].pull(history);
    for (const { db } of copies) expect(findFaults(db)).toEqual([]);
    expect(readContent(copies[0].db.connection)).toEqual(readContent(copies[1].db.connection));
    for (const db of [pushed, ...copies.map((copy) => copy.db)]) db.closeFile();
    rmSync(folder, { recursive: true });
  },
);
