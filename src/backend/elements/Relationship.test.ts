/*
 * Relates walls of a sample database and gives one of them an aspect, then checks what can be read
 * back and what is refused. The sample is opened again before each test.
 */
import { beforeEach, expect, test } from "vitest";
import { EntityReferenceSet } from "#backend/db/classes/EntityReferences.ts";
import { findPart, openSample } from "#backend/sample/testing/openSample.ts";
import type { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { ChannelRootAspect } from "./ElementAspect.ts";
import { ElementGroupsMembers, ElementRefersToElements } from "./Relationship.ts";

let db: StandaloneDb;
beforeEach(() => {
  db = openSample();
});

test("relationships are found by their id and by what they relate", () => {
  const [sourceId, targetId] = ["Wall 0.1", "Wall 0.2"].map((label) => findPart(db, label));
  const id = ElementGroupsMembers.insert(db, sourceId, targetId);
  const classFullName = "FundoCore:ElementGroupsMembers";
  // The priority of 0 is the default in `ElementGroupsMembers.create`, which the inherited
  // `insert` reaches through `this`.
  const expected = { classFullName, id, sourceId, targetId, memberPriority: 0 };
  // Four lookups with one result: by id and by the two ends, each under the class itself and under
  // its base class. A class name may have a colon or a dot.
  for (const criteria of [id, { sourceId, targetId }])
    for (const className of [classFullName, "FundoCore.ElementRefersToElements"])
      expect(db.relationships.getInstanceProps(className, criteria)).toEqual(expected);
  // Direction counts, so the same two walls the other way round aren't a match.
  expect(() => db.relationships.getInstanceProps(classFullName, { sourceId: targetId, targetId: sourceId })).toThrow(
    "Relationship not found",
  );
  const references = new EntityReferenceSet();
  // `create` writes nothing, so the references are collected from an instance that exists only in
  // memory.
  ElementGroupsMembers.create(db, sourceId, targetId, 7).collectReferenceIds(references);
  expect([...references]).toEqual([`element:${sourceId}`, `element:${targetId}`]);

  const message = "Class 'FundoCore.ElementOwnsAspect' must be a relationship class";
  const props = { classFullName: "FundoCore.ElementOwnsAspect", sourceId, targetId };
  expect(() => db.implicitTxn.insertRelationship(props)).toThrow(message);
  expect(() => db.relationships.checkRelationshipClass("FundoCore.ElementOwnsAspect")).toThrow(message);
  expect(() => ElementRefersToElements.insert(db, sourceId, "0xfffff")).toThrow();
});

test("an aspect belongs to its element, and an element has one of each unique class", () => {
  const wall = findPart(db, "Wall 0.1");
  const id = ChannelRootAspect.insert(db, wall, "walls");
  const aspect = db.elements.getAspect(id);
  expect(aspect).toBeInstanceOf(ChannelRootAspect);
  // Going through JSON leaves plain data, without the class or undefined members, so it can be
  // compared with a literal.
  expect(JSON.parse(JSON.stringify(aspect))).toEqual({
    classFullName: "FundoCore:ChannelRootAspect",
    id,
    element: { id: wall, relClassName: "FundoCore:ElementOwnsChannelRootAspect" },
    owner: "walls",
  });
  // Another owner makes no difference: the element already has an aspect of this class.
  expect(() => ChannelRootAspect.insert(db, wall, "others")).toThrow(
    /^Error inserting ElementAspect \[.* already\], class: FundoCore:ChannelRootAspect$/,
  );
});
