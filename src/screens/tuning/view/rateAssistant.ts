// Takes the stick curves that a pilot knows from other firmware, and shows how close ours can come to them.
import { BETAFLIGHT_RATE_GUIDE } from "../../../basics/outsideAddresses"
import { button, checkBox, html, type Markup, notice, selectField } from "../../../ui/kit"
import { type AcroRateFit, RATE_MODELS, type RatePoint } from "../rateCurve"
import type { RatePreview } from "../TuningController"
import type { TuningView } from "./pageState"
import { labelled, link, requiredNumber, submitButton, tuningCard } from "./parts"
import { AXIS_TITLES, type CurveForm, MODEL_INPUTS } from "./rateForm"
import { numberText } from "./valueTexts"

const MODEL_CHOICES = RATE_MODELS.map(model => ({ value: model, label: model }))
const PLOT = { left: 35, bottom: 180, width: 325, height: 150 }

export function rateAssistant(view: TuningView): Markup {
  const { curves, rates } = view.state
  return tuningCard(
    view,
    {
      key: "rates",
      title: "Betaflight → ArduPilot 曲线助手",
      aside: link("Rate 说明", BETAFLIGHT_RATE_GUIDE),
    },
    html`
      <form id="rate-form">
        ${curves.map(curveInputs)}
        <div class="actions">${submitButton("计算并比较曲线", view)}</div>
      </form>`,
    rates && comparison(rates, view.locked),
  )
}

function curveInputs({ model, rate, superRate, expo, limit, quickExpo }: CurveForm, axis: number): Markup {
  const inputs = MODEL_INPUTS[model]
  return html`
    <div class="axis" role="group" aria-label="${AXIS_TITLES[axis]}" data-row="${axis}" data-axis="${axis}">
      <h3>${AXIS_TITLES[axis]}</h3>
      ${labelled("模型", selectField(MODEL_CHOICES, { name: "model", value: model }))}
      ${labelled(inputs.rate.label, requiredNumber({ name: "rate", value: rate, step: "any" }))}
      ${labelled(inputs.superRate.label, requiredNumber({ name: "superRate", value: superRate, step: "any" }))}
      ${labelled("Expo（0–1）", requiredNumber({ name: "expo", value: expo, min: 0, max: 1, step: 0.01 }))}
      ${labelled("BF Rate Limit（°/s）", requiredNumber({ name: "limit", value: limit, min: 1, step: 1 }))}
      ${model === "Quick" && checkBox("quick_rates_rc_expo", { name: "quickExpo", checked: quickExpo })}
    </div>`
}

function comparison({ rp, y }: RatePreview, locked: boolean): Markup {
  return html`
    <div class="result">
      <p class="hint"><span class="fitted">实线：ArduPilot 拟合曲线（主色）</span>；<span class="entered">虚线：Betaflight 原曲线（反色）；横滚为长虚线，俯仰为点线。</span>这是近似迁移，请核对误差后试飞。</p>
      <div class="columns">${fitPanel("横滚 / 俯仰", rp)}${fitPanel("偏航", y)}</div>
      <div class="actions">${button("将拟合结果加入待确认", { id: "stage-rates", look: "accent", disabled: locked })}</div>
    </div>`
}

function fitPanel(title: string, fit: AcroRateFit): Markup {
  return html`
    <section class="fit" data-row="${title}">
      <h3>${title}</h3>
      ${chart(fit)}
      <p class="fit-values">Rate ${numberText(fit.rate)} · Expo ${numberText(fit.expo)}</p>
      <p class="hint">均方根误差 ${fit.rms.toFixed(2)} °/s · 最大误差 ${fit.maxError.toFixed(2)} °/s</p>
      ${fit.limited && notice("目标角速度受参数范围或共享横滚/俯仰设置限制，不能完全保留原曲线。", { tone: "warning" })}
    </section>`
}

function chart({ curves }: AcroRateFit): Markup {
  const peak = Math.max(...curves.flat().flatMap(({ source, target }) => [source, target]))
  const { left, bottom, width, height } = PLOT
  const line = (points: readonly RatePoint[], side: "source" | "target") =>
    points
      .map(
        point =>
          `${(left + width * point.stick).toFixed(2)},${(bottom - (height * point[side]) / Math.max(1, peak)).toFixed(2)}`,
      )
      .join(" ")
  // Where the fit is good all lines coincide, so each has its own width and the thinnest lies on top.
  return html`
    <svg class="rate-chart" viewBox="0 0 390 210" role="img" aria-label="原始与拟合摇杆曲线">
      <path class="axes" d="M${left} 20V${bottom}H${left + width}"/>
      ${curves.map((points, index) => html`<polyline class="entered ${index === 0 ? "dashed" : "dotted"}" points="${line(points, "source")}"/>`)}
      <polyline class="fitted" points="${line(curves[0] ?? [], "target")}"/>
      <text x="${left}" y="13">${numberText(peak)} °/s</text>
      <text x="${left + width / 2}" y="200" text-anchor="middle">摇杆 0 → 100%</text>
    </svg>`
}
