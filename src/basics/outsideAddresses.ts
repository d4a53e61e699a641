// Every outside address that the host or the page talks or links to. A product built from this source sets its own.

export const GOOGLE_TILE_ORIGIN = "https://tile.googleapis.com"
export const OPENSTREETMAP_TILE_HOST = "tile.openstreetmap.org"
export const OPENSTREETMAP_SITE_ORIGIN = "https://www.openstreetmap.org"
export const TIANDITU_DOMAIN = "tianditu.gov.cn"

/** The tile server wants to know whom to ask when an application misbehaves. */
export const CONTACT_ADDRESS = "https://corvane.example/configurator"

/**
 * The service of whoever publishes the product, as an HTTPS origin: "https://service.example.org". A product built
 * from this source sets its own. Without one, the feedback form says that it can't be sent.
 */
export const FEEDBACK_SERVICE_ORIGIN: string = ""

/**
 * The HTTPS origin of the service that has the product's updates, AMap's pages, and map tiles for users without a
 * key. The host takes NIMBREL_SERVICE_ORIGIN from its environment in its place. Without either, nothing is fetched.
 */
export const SERVICE_ORIGIN: string = ""

/** The two origins of the site that serves the interface to plain browsers. Its pages may use the video relay. */
export const BROWSER_EDITION_ORIGINS: readonly string[] = ["", ""]

export const FEEDBACK_PATH = "/Configurator/api/feedback"

/** A code host shows each file on a page of one host, and serves the file itself from another. */
export const CODE_PAGE_HOST = "github.com"
export const CODE_RAW_HOST = "raw.githubusercontent.com"

/** Lists and holds the firmware of every board. Firmware is fetched from nowhere else. */
export const FIRMWARE_SERVER_ORIGIN = "https://firmware.ardupilot.org"

// Pages that the interface links to.
export const ARDUPILOT_SITE = "https://ardupilot.org"
export const copterDocs = (page: string): string => `${ARDUPILOT_SITE}/copter/docs/${page}.html`
export const planeDocs = (page: string): string => `${ARDUPILOT_SITE}/plane/docs/${page}.html`
export const ARDUPILOT_AUTOTEST = "https://autotest.ardupilot.org"
export const ARDUPILOT_SOURCES = "https://github.com/ArduPilot/ardupilot/blob"
export const ARDUPILOT_WEB_TOOLS = `${FIRMWARE_SERVER_ORIGIN}/Tools/WebTools`
export const ARDUPILOT_WEB_TOOL_SOURCES =
  "https://github.com/ArduPilot/WebTools/tree/0a37a0173189c63962b264331a06bab08ad8b679"
export const PIDTOOLBOX_REPOSITORY = "https://github.com/bw1129/PIDtoolbox"
export const CONTROL_TUTORIALS_SITE = "https://ctms.engin.umich.edu"
export const MATHWORKS_SITE = "https://www.mathworks.com"
export const BETAFLIGHT_RATE_GUIDE = "https://betaflight.com/docs/wiki/guides/current/Rate-Calculator"
export const MAVLINK_SITE = "https://mavlink.io"
