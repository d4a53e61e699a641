/*
 * Checks both directions of the talk with a caster, without a network: the request and position
 * sentence that go out, and the decoder for what comes back. Decoder cases run through one helper
 * that returns either the body or the error text, so good and bad answers share a table. Request
 * cases start from one valid caster and replace single fields.
 */
import { expect, test } from "vitest"
import { cutEvery } from "../../../test/support/corrections"
import { buildGgaSentence, buildNtripRequest, checkCaster, NtripStreamDecoder } from "./ntrip"

const CHUNKED = "HTTP/1.1 200 OK\r\nTransfer-Encoding: Chunked\r\n\r\n"
/**
 * The mount point has a leading slash, which the request must not double, and a space, which it
 * must encode.
 */
const CASTER = { host: "caster.example", port: 2101, mount: "/A B", user: "", password: "" }

function decode(answer: string, chunkSize: number): string {
  const decoder = new NtripStreamDecoder()
  // Each piece is turned into text on its own, so the bodies must stay ASCII: a longer character
  // cut in two would be garbled.
  const chunks = cutEvery(chunkSize, new TextEncoder().encode(answer))
  try {
    return chunks.map(chunk => new TextDecoder().decode(decoder.push(chunk))).join("")
  } catch (failure) {
    return (failure as Error).message
  }
}

// Several cases sit right at a limit: hexadecimal 100001 is 1,048,577, one byte over the largest
// chunk, and 129 digits are one more than a size line may have. In "chunks", size A means ten
// bytes, and the line break among them is data; the last chunk is incomplete, yet its "c" is
// already passed on.
test.each([
  ["an old caster", "ICY 200 OK\r\nab\r\n\r\ncd", "ab\r\n\r\ncd"],
  ["a plain stream", "HTTP/1.0 200 OK\r\nServer: x\r\n\r\nabc", "abc"],
  ["chunks", `${CHUNKED}2;x=y\r\nab\r\nA\r\n0123\r\n6789\r\n5\r\nc`, "ab0123\r\n6789c"],
  ["a refusal of one line", "HTTP/1.0 401 Unauthorized\r\n", "NTRIP 拒绝连接，请检查服务、挂载点及凭据。"],
  ["an unknown mount point", "SOURCETABLE 200 OK\r\n", "NTRIP 拒绝连接，请检查服务、挂载点及凭据。"],
  [
    "a page",
    "HTTP/1.1 200 OK\r\nContent-Type: Text/HTML\r\n\r\n",
    "NTRIP 返回目录或文本，未提供 RTCM 数据。",
  ],
  ["a header without an end", "HTTP/1.1 200 OK\r\n".padEnd(16_384, "x"), "NTRIP 响应头过大。"],
  ["the last chunk", `${CHUNKED}0\r\n`, "NTRIP 数据流已结束。"],
  ["too large a chunk", `${CHUNKED}100001\r\n`, "NTRIP 数据块过大。"],
  ["a size that is none", `${CHUNKED}-1\r\n`, "NTRIP 数据块长度无效。"],
  ["a size without an end", CHUNKED + "1".repeat(129), "NTRIP 数据块头无效。"],
  ["a chunk longer than it said", `${CHUNKED}1\r\nabc`, "NTRIP 数据块分隔无效。"],
])("the answer is %s, however it is cut", (_name, answer, expected) => {
  // Byte by byte, in sevens, which split line breaks and headers at odd places, and whole, as
  // 20,000 exceeds the longest answer here.
  expect([1, 7, 20_000].map(size => decode(answer, size))).toEqual([expected, expected, expected])
})

test("without credentials the request names none", () => {
  expect(buildNtripRequest(CASTER)).toMatch(/^GET \/A%20B HTTP\/1\.0\r\n/)
  expect(buildNtripRequest(CASTER)).not.toContain("Authorization")
})

test("a password that no caster can take is refused in plain words", () => {
  expect(() => buildNtripRequest({ ...CASTER, password: "密码！" })).toThrow("不能包含中文或全角字符")
})

test.each([{ host: "a b" }, { port: 65_536 }, { mount: "" }, { password: "x\r\nHost: y" }])(
  "%j is refused",
  fault => {
    expect(() => checkCaster({ ...CASTER, ...fault })).toThrow("请检查 NTRIP 主机、端口和挂载点。")
  },
)

// The fraction of a degree becomes minutes: 0.2304 × 60 = 13.824, so 31.2304 is written
// 3113.82400. In the last case 59.9999994 minutes round to 60 and must carry over to 32 degrees.
test.each([
  [31.2304, 121.4737, "$GPGGA,123456.00,3113.82400,N,12128.42200,E,1,08,1.0,10.00,M,0.0,M,,*51\r\n"],
  [-33.5, -70.25, ",3330.00000,S,07015.00000,W,"],
  [31.99999999, 0.01, ",3200.00000,N,00000.60000,E,"],
])("the place %d, %d as a GGA sentence", (latitude, longitude, expected) => {
  expect(buildGgaSentence(latitude, longitude, 10, Date.UTC(2026, 0, 1, 12, 34, 56))).toContain(expected)
})
