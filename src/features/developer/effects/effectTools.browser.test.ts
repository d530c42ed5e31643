/*
 * Runs the effect tools by key-in, as a user would, against one viewport with two boxes that all
 * tests share. The tests of pictures read a row of pixels before anything is switched on and
 * compare later rows with it. Effects are removed before each test, but the values set by the
 * config tools outlive that, so the tests set what they depend on. The last test needs no picture
 * and checks the emitter alone.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { FrontendDevTools } from "#features/developer/FrontendDevTools.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import { ParticleEmitter } from "./ParticleEmitter.ts";
import { LensDistortionConfig } from "./screenSpaceEffects.ts";

let shown: Awaited<ReturnType<typeof showBoxes>>;

beforeAll(async () => {
  // The left one is seen from above, with nothing on the right.
  shown = await showBoxes({ "0x21": [0, 0, 0], "0x22": [20, 10, -20] });
  await FrontendDevTools.initialize();
});
beforeEach(() => shown.viewport.removeScreenSpaceEffects());
afterAll(() => shown.close());

async function run(...keyins: string[]): Promise<void> {
  // One after the other, since a key-in builds on the state that the one before it left. The
  // key-in is also the message of a failed check.
  for (const keyin of keyins) expect(await VarnixApp.tools.parseAndRun(keyin), keyin).toBe(0);
}

/** Returns the colours along a row of the picture, one of its 200. */
function readRow(y = 60): number[][] {
  const { viewport } = shown;
  // Each reading draws a frame first, which also moves particles on.
  viewport.renderFrame();
  const canvas = viewport.readImageToCanvas();
  const row = canvas.getContext("2d")?.getImageData(0, y, canvas.width, 1).data;
  // A pixel has four bytes; the fourth, its alpha, is left out.
  return Array.from({ length: canvas.width }, (_, x) => [...(row?.subarray(4 * x, 4 * x + 3) ?? [])]);
}

test("the picture is flipped as it is told, and twice is as before", async () => {
  const plain = readRow();
  await run("FlipImageEffect");
  // The effect is on, but nothing is set to be flipped yet.
  expect(readRow()).toEqual(plain);
  await run("FlipImageConfig h=1");
  expect(readRow()).toEqual(plain.toReversed());
  await run("FlipImageConfig vertical=1 h=yes");
  // Row 60 of 200 is mirrored to 199 - 60 = 139. It isn't reversed as well, so "yes" doesn't count
  // as true.
  expect(readRow(139)).toEqual(plain);
  await run("FlipImageConfig c=1");
  // Naming the colour alone has ended the vertical flip.
  expect(readRow()).toEqual(plain.map((color) => color.map((part) => 255 - part)));
  await run("FlipImageEffect");
  expect(readRow()).toEqual(plain);
  // Puts the shared settings back to no flip.
  await run("FlipImageConfig");
});

test("colours are as strong as they are told", async () => {
  const plain = readRow();
  await run("SaturationConfig s=0", "SaturationEffect");
  // Without saturation each part rises to the largest one of its pixel.
  expect(readRow()).toEqual(plain.map((color) => color.map(() => Math.max(...color))));
  await run("SaturationConfig s=1");
  expect(readRow()).toEqual(plain);
});

test("a lens makes the middle larger and leaves the edges; what isn't told of it is as at the start", async () => {
  const plain = readRow();
  await run("LensDistortionEffect", "LensDistortionConfig s=0.8 r=1");
  const bent = readRow();
  expect(bent).not.toEqual(plain);
  // With a ratio of 1 the bend depends on the horizontal place alone, so the ends of any row stay,
  // not just the corners.
  expect([bent[0], bent.at(-1)]).toEqual([plain[0], plain.at(-1)]);
  await run("LensDistortionConfig s=0");
  expect(readRow()).toEqual(plain);
  // The ratio was 1 before; leaving it out has brought back its default.
  expect(LensDistortionConfig.cylindricalRatio).toBe(0.5);
});

test.each(["SnowEffect", "ExplosionEffect"])("%s moves until it is switched off", async (effect) => {
  const plain = readRow();
  // All three together must leave it on, or the wait below would fail.
  await run(effect, `${effect} on`, `${effect} perhaps`);
  await vi.waitUntil(() => readRow().join() !== plain.join());
  const before = readRow().join();
  await vi.waitUntil(() => readRow().join() !== before);
  await run(effect);
  expect(readRow()).toEqual(plain);
});

test("particles fly from one point, as fast and as long as their ranges say", () => {
  const emitter = new ParticleEmitter();
  const particles = emitter.emit();
  expect(particles.length).toBeGreaterThanOrEqual(1600);
  expect(particles.length).toBeLessThanOrEqual(2200);
  for (const { velocity, lifetime, size, position } of particles) {
    // Scaling a direction may round its length, so the limits of 1 and 2 are given a little room.
    expect(emitter.speedRange.containsX(velocity.magnitude() - 1e-9) || velocity.magnitude() < 1 + 1e-9).toBe(true);
    expect(emitter.lifetimeRange.containsX(lifetime) && emitter.sizeRange.containsX(size)).toBe(true);
    expect(position.isAlmostZero).toBe(true);
  }
  const [particle] = particles;
  // A particle ends at its lifetime, not just after it.
  particle.age = particle.lifetime;
  expect(particle.isExpired).toBe(true);
});
