// The curve of one axis as it stands in the rate assistant's form. What its two rates mean depends on the model.
import { HIGHEST_RATE, RATE_MODELS, type RateCurveInput, type RateModel } from "../rateCurve"

export type CurveForm = Readonly<Record<"rate" | "superRate" | "expo" | "limit", string>> & {
  readonly model: RateModel
  readonly quickExpo: boolean
}

type Input = { readonly label: string; readonly start: string }

const CENTRE: Input = { label: "中心灵敏度（°/s）", start: "200" }
const FACTOR: Input = { label: "RC Rate（例如 1.00）", start: "1" }
const HIGHEST: Input = { label: "最大角速度（°/s）", start: "600" }
const SUPER: Input = { label: "Super Rate（0–1）", start: "0.7" }

export const MODEL_INPUTS: Readonly<Record<RateModel, { readonly rate: Input; readonly superRate: Input }>> =
  {
    Actual: { rate: CENTRE, superRate: HIGHEST },
    Betaflight: { rate: FACTOR, superRate: SUPER },
    Quick: { rate: FACTOR, superRate: HIGHEST },
    Raceflight: { rate: CENTRE, superRate: { label: "Rate（百分数）", start: "100" } },
    KISS: { rate: FACTOR, superRate: SUPER },
  }

export const AXIS_TITLES = ["横滚", "俯仰", "偏航"] as const

function startValues(model: RateModel) {
  const { rate, superRate } = MODEL_INPUTS[model]
  return { model, rate: rate.start, superRate: superRate.start }
}

export const START_CURVES: readonly CurveForm[] = AXIS_TITLES.map(() => ({
  ...startValues("Actual"),
  expo: "0.3",
  limit: String(HIGHEST_RATE),
  quickExpo: false,
}))

export function withCurveInput(form: CurveForm, name: string, value: string | boolean): CurveForm {
  const model = name === "model" && value !== form.model && RATE_MODELS.find(model => model === value)
  return model ? { ...form, ...startValues(model) } : { ...form, [name]: value }
}

export const readCurve = (form: CurveForm): RateCurveInput => ({
  ...form,
  rate: Number(form.rate),
  superRate: Number(form.superRate),
  expo: Number(form.expo),
  limit: Number(form.limit),
})
