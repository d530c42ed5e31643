import http from "node:http";
import https from "node:https";
import type { AddressInfo, Socket } from "node:net";
import net from "node:net";

/** Signed by itself, for the names "secure.test" and 127.0.0.1. Only tests use the key. */
export const testCertificate = `
-----BEGIN CERTIFICATE-----
MIIBbjCCAROgAwIBAgIBATAKBggqhkjOPQQDAjAWMRQwEgYDVQQDDAtMdW1hcm8g
VGVzdDAgFw0yMDAxMDEwMDAwMDBaGA8yMTIwMDEwMTAwMDAwMFowFjEUMBIGA1UE
AwwLTHVtYXJvIFRlc3QwWTATBgcqhkjOPQIBBggqhkjOPQMBBwNCAARvuJOKTfzM
xylKVrLNFS5M9/ThlfnKBP5rtKT2EBCJemmDesdb/nYjC+7K2Y3YcJKfEt2YZlar
SpeRRN1aqEDQo1AwTjAPBgNVHRMBAf8EBTADAQH/MBwGA1UdEQQVMBOCC3NlY3Vy
ZS50ZXN0hwR/AAABMB0GA1UdDgQWBBRxg6bdtOLEPxiYJAXBLJvav+8LWTAKBggq
hkjOPQQDAgNJADBGAiEA6g5NLD6FzQ2B37FwPntQqzEmJbrSQJZyIn+GdCHfKj8C
IQDzqWepK4GpmLSjatQ82dGzDtnxTSs6zyH0G2SXMz/paA==
-----END CERTIFICATE-----
`;

const testKey = `
-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgPwguHZVfyvcFJOE/
KbqsyXmiOJdJvqNSIRkVzm9z2AWhRANCAARvuJOKTfzMxylKVrLNFS5M9/ThlfnK
BP5rtKT2EBCJemmDesdb/nYjC+7K2Y3YcJKfEt2YZlarSpeRRN1aqEDQ
-----END PRIVATE KEY-----
`;

export interface TestNetwork extends AsyncDisposable {
  /** With the proxy's user name and password. */
  readonly proxyUrl: string;
  /** The requests that the proxy has seen, such as "CONNECT secure.test:443". */
  readonly requests: string[];
}

/**
 * A proxy that knows two hosts: "plain.test" by HTTP, "secure.test" by HTTPS, both with the text "hello". It demands a
 * login, and refuses to connect to anything else.
 */
export async function startTestNetwork(): Promise<TestNetwork> {
  const requests: string[] = [];
  const sockets = new Set<Socket>();
  const secure = https.createServer({ cert: testCertificate, key: testKey }, (_, response) => response.end("hello"));
  const isAllowed = (request: http.IncomingMessage) =>
    request.headers["proxy-authorization"] === `Basic ${Buffer.from("user:secret").toString("base64")}`;

  const proxy = http.createServer((request, response) => {
    requests.push(`${request.method} ${request.url}`);
    response.writeHead(isAllowed(request) ? 200 : 407).end("hello");
  });
  proxy.on("connect", (request: http.IncomingMessage, client: Socket) => {
    requests.push(`CONNECT ${request.url}`);
    client.on("error", () => {});
    if (!isAllowed(request)) return client.end("HTTP/1.1 407 Proxy Authentication Required\r\n\r\n");
    if (request.url !== "secure.test:443") return client.end("HTTP/1.1 403 Forbidden\r\n\r\n");
    const server = net.connect(getPort(secure), "127.0.0.1", () => {
      client.write("HTTP/1.1 200 Connection Established\r\n\r\n");
      server.pipe(client).pipe(server);
    });
    server.on("error", () => client.destroy());
  });
  for (const server of [secure, proxy]) {
    server.on("connection", (socket: Socket) => sockets.add(socket));
    await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  }

  return {
    proxyUrl: `http://user:secret@127.0.0.1:${getPort(proxy)}`,
    requests,
    async [Symbol.asyncDispose]() {
      for (const socket of sockets) socket.destroy();
      await Promise.all([secure, proxy].map((server) => new Promise((resolve) => server.close(resolve))));
    },
  };
}

function getPort(server: http.Server | https.Server): number {
  return (server.address() as AddressInfo).port;
}
