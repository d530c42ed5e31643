// Finds the file that decides something, from what people say of it: `npm run where -- labels overlap in a drawing`.
// Lists the lines of the guides that share the most telling words with it, and the files whose comments do.
import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { posix } from "node:path";

/** How many places are listed. */
const most = 12;
/** Comments of code count less than guides, which are written for this search. */
const commentWeight = 0.4;
const fillers = new Set(
  `a about after all an and are as at be but by can cant do does dont for from get has have how i if in into is isnt it its
  me my no not of on or our should so some than that the their them then there they this to too two us was we what when
  where which while who why will with you`.split(/\s+/),
);

/** @typedef {{ readonly text: string, readonly words: ReadonlySet<string>, readonly weight: number }} Place */

const asked = [...toWords(process.argv.slice(2).join(" "))];
if (asked.length === 0) {
  console.error("Say what you look for, in your own words: npm run where -- labels overlap in a drawing");
  process.exit(1);
}
const places = execFileSync("git", ["ls-files"], { encoding: "utf8", maxBuffer: 2 ** 26 })
  .split("\n")
  .flatMap((file) => {
    if (/(^|\/)README\.md$|^ARCHITECTURE\.md$/.test(file)) return readGuide(file);
    const isCode = /^(src|scripts|apps)\/.*\.(tsx?|js|sh)$/.test(file) && !/\.(test|bench)\.|\/testing\//.test(file);
    return isCode ? [readCode(file)] : [];
  });

/** The rarer a word, the more it tells. */
const values = asked.map((word) => {
  const count = places.filter(({ words }) => words.has(word)).length;
  return { word, value: Math.log((places.length + 1) / (count + 1)) };
});
const found = places
  .map(({ text, words, weight }) => {
    const shared = values.reduce((sum, { word, value }) => (words.has(word) ? sum + value : sum), 0);
    return { text, score: shared * weight };
  })
  .filter(({ score }) => score > 0)
  .sort((a, b) => b.score - a.score);
console.log(
  found.length > 0
    ? found
        .slice(0, most)
        .map(({ text }) => text)
        .join("\n")
    : "Nothing found: try other words.",
);

/**
 * Returns the lines of lists and tables that name a file or folder.
 * @param {string} guide
 * @returns {Place[]}
 */
function readGuide(guide) {
  const lines = readFileSync(guide, "utf8").match(/^(- (?!\*\*)|\| ).*`.*$/gm) ?? [];
  return lines.map((line) => ({
    text: `${posix.dirname(guide)}: ${line.replace(/^[-|] /, "").replace(/ {2,}/g, " ")}`,
    words: toWords(line),
    weight: 1,
  }));
}

/**
 * @param {string} file
 * @returns {Place}
 */
function readCode(file) {
  const comments = readFileSync(file, "utf8").match(/\/\*\*[\s\S]*?\*\/|^\s*(\/\/|#).*$/gm) ?? [];
  const summary = (comments[0] ?? "").replace(/^[\s/*#]+|\*\/$/gm, "").replace(/\s+/g, " ");
  return {
    text: `${file}: ${summary.slice(0, 150)}`,
    words: toWords(`${posix.basename(file)} ${comments.join(" ")}`),
    weight: commentWeight,
  };
}

/** @param {string} text */
function toWords(text) {
  const words =
    text
      .replace(/([a-z])([A-Z])/g, "$1 $2")
      .toLowerCase()
      .match(/[\p{L}\p{N}]{2,}/gu) ?? [];
  return new Set(words.filter((word) => !fillers.has(word)).map(toStem));
}

/**
 * Takes endings off, so that "deleting" finds "deleted" and "categories" "category".
 * @param {string} word
 */
function toStem(word) {
  const stem = word.replace(/(?<=^\w{3,}?)(ings?|ed|ers?|e?s|i?e|l?y|i)+$/, "");
  return stem.replace(/([^aeiou])\1$/, "$1");
}
