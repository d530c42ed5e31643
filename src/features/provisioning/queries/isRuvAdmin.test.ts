/*
 * Checks which role claims isRuvAdmin accepts, and that an unreadable token counts as having none.
 */
import { expect, test } from "vitest";
import { isRuvAdmin } from "./isRuvAdmin.ts";

/**
 * This encoding writes "-" and "_" for "+" and "/", which isRuvAdmin has to turn back.
 */
const toToken = (claims: object) => `Bearer e30.${Buffer.from(JSON.stringify(claims)).toString("base64url")}.x`;

test.each([
  ["one of several roles", toToken({ role: ["Reader", "Project Manager"] }), true],
  ["the only role, after letters of other scripts", toToken({ name: "ÿ~ÿ?Ünal ÿÿÿ>>>", role: "Account Admin" }), true],
  ["the case counts", toToken({ role: "account admin" }), false],
  ["no role", toToken({ sub: "ann" }), false],
  ["no token to read", "Bearer abc", false],
])("%s", (_, token, expected) => {
  expect(isRuvAdmin(token)).toBe(expected);
});
