import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, test } from "vitest";
import { Session } from "./Session.ts";

test.each([
  ["no proxy", {}, "https://a.example/", "DIRECT"],
  ["by scheme", { https_proxy: "http://p:8080", http_proxy: "http://q" }, "https://a.example/", "PROXY p:8080"],
  ["default port", { HTTP_PROXY: "http://q" }, "http://a.example/", "PROXY q:80"],
  ["without protocol", { http_proxy: "q:3128" }, "http://a.example/", "PROXY q:3128"],
  ["credentials stay out", { all_proxy: "https://me:secret@p" }, "wss://a.example/", "HTTPS p:443"],
  ["exempt domain", { all_proxy: "http://p", no_proxy: "b.example, .a.example" }, "http://x.a.example/", "DIRECT"],
  ["similar domain", { all_proxy: "http://p", no_proxy: "a.example" }, "http://xa.example/", "PROXY p:80"],
  ["exempt port", { all_proxy: "http://p", no_proxy: "a.example:8080" }, "http://a.example/", "PROXY p:80"],
  ["all exempt", { all_proxy: "http://p", no_proxy: "*" }, "http://a.example/", "DIRECT"],
  ["loopback", { all_proxy: "http://p" }, "http://page.lumaro.localhost/", "DIRECT"],
])("proxy: %s", (_, environment, url, expected) => {
  expect(new Session(environment).resolveProxy(url)).toBe(expected);
});

test("fetch goes through the proxy, but for what is on this machine", async () => {
  const proxy = createServer((request, response) => response.end(`through the proxy to ${request.url}`));
  proxy.on("connect", (_request, socket) => {
    socket.write("HTTP/1.1 200 OK\r\n\r\n");
    socket.once("data", (request) => {
      const body = `tunnel: ${String(request).split("\r\n")[0]}`;
      socket.end(`HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: ${body.length}\r\n\r\n${body}`);
    });
  });
  await new Promise<void>((resolve) => proxy.listen(0, "127.0.0.1", resolve));
  const origin = `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`;
  const session = new Session({ http_proxy: origin });
  expect(await (await session.fetch("http://a.example/path")).text()).toMatch(/^(tunnel|through the proxy).*\/path/);
  expect(await (await session.fetch(`${origin}/path`)).text()).toBe("through the proxy to /path");
  proxy.close();
});
