/*
 * Passes one answer with harmful and harmless markup through `cleanMarkup` and compares all that
 * is left, so that a tag or attribute let through by mistake fails the test.
 */
import { expect, test } from "vitest";
import { cleanMarkup } from "./cleanMarkup.ts";

test("the answer of a map server keeps texts, lists, tables and links, and nothing that could take over the page", async () => {
  const element = document.createElement("div");
  element.append(
    await cleanMarkup(`<style>.a { position: fixed }</style><div class="a" style="position:fixed;inset:0">Sign in
<form action="https://evil.test"><input name="password"><button>Go</button></form></div>
<img src="https://evil.test/a.png"><iframe src="https://evil.test"></iframe><a href="javascript:alert(1)">x</a>
<table background="https://evil.test/b.png"><tbody><tr><td colspan="2">Oak</td></tr></tbody></table>
<ul id="root"><li><a href="https://trees.test/1">More</a></li></ul>`),
  );
  // Forbidden tags such as the form and button go but their text stays, hence "Sign inGo". The
  // script link keeps its text and loses its address. Line breaks between elements survive as text
  // and are taken out before comparing.
  expect(element.innerHTML.replaceAll("\n", "")).toBe(
    "<div>Sign inGo</div><a>x</a>" +
      '<table><tbody><tr><td colspan="2">Oak</td></tr></tbody></table>' +
      '<ul><li><a href="https://trees.test/1">More</a></li></ul>',
  );
});
