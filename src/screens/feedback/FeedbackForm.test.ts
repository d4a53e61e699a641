import { expect, test } from "vitest"
import { collectDeviceInfo } from "./deviceInfo"
import { FeedbackForm } from "./FeedbackForm"
import { feedbackAddress } from "./feedbackService"

const UNSURE = "未能确认提交结果，请检查网络后重试。"

type Sent = { readonly address: string; readonly body: unknown; readonly credentials: unknown }

/** A form whose service gives these answers in turn; an error stands for a lost connection. */
function formWith(...answers: readonly (Response | Error)[]) {
  const sent: Sent[] = []
  let ids = 0
  const form = new FeedbackForm({
    address: "https://service.test/Configurator/api/feedback",
    collectDeviceInfo: async () => ({ os: "Linux 6.1" }),
    newId: () => `id-${++ids}`,
    send: async (address, { body, credentials } = {}) => {
      sent.push({ address: String(address), body, credentials })
      const answer = answers[sent.length - 1]
      if (answer instanceof Response) return answer
      throw answer ?? new Error("No answer is left")
    },
  })
  return { form, sent, record: (index: number) => JSON.parse(String(sent[index]?.body)) }
}

const receipt = () => Response.json({ receipt: "F-7" })

test("sends a message with facts about the computer, and starts anew", async () => {
  const { form, sent, record } = formWith(receipt())
  form.write({ message: "The map is empty", contact: "me@test" })
  form.include("device", true)
  await form.submitFeedback()
  expect(record(0)).toEqual({
    id: "id-1",
    message: "The map is empty",
    contact: "me@test",
    device: { os: "Linux 6.1" },
  })
  expect(sent[0]?.credentials).toBe("omit")
  expect(form.getSnapshot()).toMatchObject({ message: "", busy: false, status: "反馈已提交，编号 F-7" })
})

test("a repeated delivery carries the same number, a changed form a new one", async () => {
  const { form, record } = formWith(new Error("offline"), new Response("<html>"), receipt())
  form.write({ message: "Hello" })
  await form.submitFeedback()
  expect(form.getSnapshot()).toMatchObject({ message: "Hello", status: UNSURE })
  await form.submitFeedback()
  form.write({ contact: "me" })
  await form.submitFeedback()
  expect([record(0).id, record(1).id, record(2).id]).toEqual(["id-1", "id-1", "id-2"])
})

test("wants a file for each ticked log, sends the files along, and keeps them when they are too large", async () => {
  const { form, sent } = formWith(new Response(null, { status: 413 }))
  form.write({ message: "It shakes" })
  form.include("log", true)
  await form.submitFeedback()
  expect(form.getSnapshot().status).toBe("请为每个勾选的日志选项选择文件。")
  const flight = new File(["log"], "flight.bin")
  form.attach("log", flight)
  await form.submitFeedback()
  const body = sent[0]?.body as FormData
  expect([...body.keys()]).toEqual(["metadata", "log"])
  expect(form.getSnapshot()).toMatchObject({
    files: { log: flight },
    status: "所选日志过大，请减少文件后重试。",
  })
  form.include("log", false)
  expect(form.getSnapshot().files).toEqual({})
})

test.each([
  ["the service's own words", Response.json({ error: "请稍候" }, { status: 429 }), "请稍候"],
  ["a general sentence without any", Response.json({}), "提交失败，请稍后重试。"],
])("a refusal is shown with %s", async (_name, answer, status) => {
  const { form } = formWith(answer)
  form.write({ message: "Hello" })
  await form.submitFeedback()
  expect(form.getSnapshot().status).toBe(status)
})

test("nothing is sent from the desktop program while no service is set", async () => {
  expect(feedbackAddress("127.0.0.1", "")).toBeUndefined()
  expect(feedbackAddress("localhost", "https://a.test")).toBe("https://a.test/Configurator/api/feedback")
  expect(feedbackAddress("configurator.test", "")).toBe("/Configurator/api/feedback")
})

test("without the desktop program, the browser tells what it knows", async () => {
  const browser = {
    platform: "Linux x86_64",
    hardwareConcurrency: 8,
    userAgentData: {
      platform: "Linux",
      getHighEntropyValues: async () => ({ architecture: "x86", bitness: "64", platformVersion: "6.1" }),
    },
  }
  const absent = async () => new Response(null, { status: 404 })
  expect(await collectDeviceInfo(true, browser, absent)).toEqual({
    os: "Linux 6.1",
    cpu: "x86 64 位",
    cores: "8",
  })
})
