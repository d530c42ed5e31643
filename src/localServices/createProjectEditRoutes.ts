/*
 * Changes, deletes and moves projects, keeps their pictures and tells who belongs to them. The
 * handlers of createProjectEditRoutes call projects.expect before they change or tell anything,
 * and those that change something ask for daxels_modify. Values from a PATCH body pass through
 * readProjectProps, which checks them against one table of members and hands on only what that
 * table knows. The route for reading pictures stands apart, because its calls carry no user whose
 * rights could be checked.
 */
import { buffer } from "node:stream/consumers";
import type { StateDb } from "#backend/sqlite/StateDb.ts";
import { type PublicCall, type Routes, readJson, ServiceError } from "./createRequestListener.ts";
import type { Models } from "./Models.ts";
import type { Projects } from "./Projects.ts";

/** How large a project's picture may be. The page has the same limit. */
const maxPictureBytes = 5 * 2 ** 20;
/** SVG isn't among them: it could hold a program. */
const pictureTypes: readonly string[] = ["image/png", "image/jpeg", "image/webp", "image/gif"];

type Check = (value: unknown) => boolean;
/**
 * The length is taken before readProjectProps trims the text, so surrounding blanks count towards
 * the 255.
 */
const isText: Check = (value) => typeof value === "string" && value.length <= 255;
const isFilled: Check = (value) => isText(value) && String(value).trim() !== "";
const isFlag: Check = (value) => typeof value === "boolean";
/**
 * Makes a check for degrees on both sides of zero: isAngle(90) takes -90, 0 and 90 but not 90.5.
 * Null passes too, so a position can be taken away again; the other checks refuse null.
 */
const isAngle =
  (max: number): Check =>
  (value) =>
    value === null || (typeof value === "number" && Math.abs(value) <= max);

/** What people can change of a project. */
const members: Readonly<Record<string, Check>> = {
  displayName: isFilled,
  number: isText,
  billingCountry: isText,
  geographicLocation: isText,
  latitude: isAngle(90),
  longitude: isAngle(180),
  ianaTimeZone: isText,
  isMediaIndexingEnabled: isFlag,
  payForExternalUsers: isFlag,
  isTemplate: isFlag,
};

/** Projects as people change and delete them. */
export function createProjectEditRoutes(db: StateDb, projects: Projects, models: Models): Routes {
  return {
    async "PATCH /daxels/{id}"({ user, params: { id }, request }) {
      // The right is checked before the body is read, so a caller without it learns nothing about
      // the values being good or bad.
      projects.expect(user, id, "daxels_modify");
      projects.update(id, readProjectProps(await readJson(request)));
      return { daxel: projects.expect(user, id) };
    },
    async "DELETE /daxels/{id}"({ user, params: { id } }) {
      projects.expect(user, id, "daxels_modify");
      // The models are looked up while the project still exists; the loop below then needs only
      // their ids. A model that can't be deleted doesn't stop the loop from going on to the next.
      const found = await models.system.queryVarnixs({ daxelId: id });
      projects.delete(id);
      // Models of which people have copies stay in the hub, where nobody finds them.
      for (const { varnixId } of found) await models.delete(user, varnixId).catch(() => undefined);
    },
    async "PUT /daxels/{id}/image"({ user, params: { id }, request }) {
      projects.expect(user, id, "daxels_modify");
      const type = request.headers["content-type"] ?? "";
      // The whole header is compared, so a type with parameters after a semicolon is refused as
      // well.
      if (!pictureTypes.includes(type))
        throw new ServiceError(
          415,
          "UnsupportedImage",
          `"${type}" is no type of a picture; known: ${pictureTypes.join(", ")}`,
        );
      // Decided from the header, before any of the body is held in memory. A request that gives no
      // length counts as infinitely large and gets the 413 too.
      if (Number(request.headers["content-length"] ?? Number.POSITIVE_INFINITY) > maxPictureBytes)
        throw new ServiceError(413, "TooLarge", `A picture has at most ${maxPictureBytes} bytes`);
      return { image: projects.setPicture(id, { type, bytes: await buffer(request) }) };
    },
    "DELETE /daxels/{id}/image"({ user, params: { id } }) {
      projects.expect(user, id, "daxels_modify");
      projects.setPicture(id, undefined);
    },
    async "PATCH /daxels/{id}/parent"({ user, params: { id }, request }) {
      projects.expect(user, id, "daxels_modify");
      const { parentId } = await readJson(request);
      // Moving takes the right to modify both projects: the one that moves and the one that
      // receives it.
      projects.expect(user, String(parentId), "daxels_modify");
      if (parentId === id) throw new ServiceError(422, "InvalidParent", "A project can't belong to itself");
      projects.update(id, { parentId: String(parentId) });
    },
    "GET /accesscontrol/daxels/{id}/members/owners"({ user, params: { id }, query }) {
      projects.expect(user, id);
      // Whoever holds daxels_modify counts as an owner. The fixed order by id keeps pages from
      // overlapping: with a single owner, a $skip of 1 gives an empty list.
      const sql = `SELECT id,displayName FROM users JOIN rights ON userId=id
        WHERE daxelId=? AND name='daxels_modify' ORDER BY id LIMIT ? OFFSET ?`;
      const rows = db.readRows(sql, id, query.getNumber("$take", 100, 1, 1000), query.getNumber("$skip", 0));
      return {
        members: rows.map(([userId, displayName]) => ({ id: String(userId), displayName: String(displayName) })),
      };
    },
    "GET /accesscontrol/daxels/{id}/members/users"({ user, params: { id }, query }) {
      projects.expect(user, id);
      // A user has one row in rights for each right, so without DISTINCT somebody with three
      // rights would be listed three times and would use up three places of the page.
      const sql = `SELECT DISTINCT id,displayName FROM users JOIN rights ON userId=id
        WHERE daxelId=? ORDER BY id LIMIT ? OFFSET ?`;
      const rows = db.readRows(sql, id, query.getNumber("$take", 100, 1, 1000), query.getNumber("$skip", 0));
      return {
        members: rows.map(([userId, displayName]) => ({ id: String(userId), displayName: String(displayName) })),
      };
    },
    /** Here people have rights of their own: there are neither roles nor groups. */
    "GET /accesscontrol/daxels/{id}/roles"({ user, params: { id } }) {
      // Even with nothing to tell, the project is checked first, so that an unknown id fails
      // instead of looking like a project with an empty list.
      projects.expect(user, id);
      return { roles: [] };
    },
    "GET /accesscontrol/daxels/{id}/groups"({ user, params: { id } }) {
      projects.expect(user, id);
      return { groups: [] };
    },
    "GET /accesscontrol/daxels/{id}/members/groups"({ user, params: { id } }) {
      projects.expect(user, id);
      return { members: [] };
    },
    "GET /accesscontrol/daxels/{id}/jobs"({ user, params: { id } }) {
      projects.expect(user, id);
      return { jobs: [] };
    },
    /** Nobody has to be invited here: all users of this machine's services are known. */
    "GET /accesscontrol/daxels/{id}/members/invitations"({ user, params: { id } }) {
      projects.expect(user, id);
      return { invitations: [] };
    },
    "POST /api/ProjectIndexer"({ user, query }) {
      const id = query.get("projectID") ?? "";
      projects.expect(user, id, "daxels_modify");
      // Only the exact text "true" turns indexing on; any other value, or none, turns it off.
      projects.update(id, { isMediaIndexingEnabled: query.get("indexEnabled") === "true" });
    },
  };
}

/** The pictures of projects. Their addresses can't be guessed, and so need no token. */
export function createPictureRoutes(projects: Projects): Routes<PublicCall> {
  return {
    "GET /pictures/{id}"({ response, params }) {
      const picture = projects.readPicture(params.id);
      if (!picture) throw new ServiceError(404, "PictureNotFound", "There is no such picture");
      const { type, bytes } = picture;
      const headers = { "content-type": type, "content-length": bytes.length, "x-content-type-options": "nosniff" };
      // Browsers may keep the picture for 31,536,000 seconds, which is 365 days, without asking
      // again. An address therefore has to stand for the same bytes for good, and a new picture
      // needs a new address.
      response.writeHead(200, { ...headers, "cache-control": "private, max-age=31536000, immutable" }).end(bytes);
    },
  };
}

/** Reads what is given of a project. Names each member that is wrong, so that a form can show the message there. */
export function readProjectProps(body: Readonly<Record<string, unknown>>): Readonly<Record<string, never>> {
  // Goes through the table rather than the body, so unknown members never reach the result. Null
  // counts as given and has to pass its check.
  const given = Object.entries(members).filter(([name]) => body[name] !== undefined);
  const details = given
    .filter(([name, isGood]) => !isGood(body[name]))
    .map(([target]) => ({ target, message: `The value of "${target}" can't be used` }));
  // One bad member refuses the whole body, so nothing is changed by halves.
  if (details.length > 0) throw new ServiceError(422, "InvalidDaxel", "Some values can't be used", details);
  // Text is stored without surrounding blanks: " Quay " becomes "Quay". Numbers, flags and null
  // stay as they are.
  const values = given.map(([name]) => [name, typeof body[name] === "string" ? body[name].trim() : body[name]]);
  return Object.fromEntries(values);
}
