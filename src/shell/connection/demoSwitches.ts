// The page's own address can change the simulated vehicles, for demonstrations and for tests:
//   ?demoParamOverrides=BATT_CAPACITY:5200,ARMING_CHECK:null   sets one parameter, takes away another
//   ?demoMotion=off                                            the vehicle lies still

/** Null takes the parameter away. Nothing when the address changes none. */
export function readDemoParamOverrides(
  search = pageSearch(),
): ReadonlyMap<string, number | null> | undefined {
  const items = new URLSearchParams(search).get("demoParamOverrides")?.split(",") ?? []
  const overrides = new Map<string, number | null>()
  for (const item of items) {
    const [name = "", value = ""] = item.split(":").map(piece => piece.trim())
    if (name === "") continue
    if (value === "" || value.toLowerCase() === "null") overrides.set(name, null)
    else if (Number.isFinite(Number(value))) overrides.set(name, Number(value))
  }
  return overrides.size > 0 ? overrides : undefined
}

export function demoMotionEnabled(search = pageSearch()): boolean {
  return new URLSearchParams(search).get("demoMotion")?.trim().toLowerCase() !== "off"
}

function pageSearch(): string {
  return typeof location === "undefined" ? "" : location.search
}
