// Where the outside services live that the application talks to. A product built from this source sets its own.

export const GOOGLE_TILE_ORIGIN = "https://tile.googleapis.com"
export const OPENSTREETMAP_TILE_HOST = "tile.openstreetmap.org"
export const OPENSTREETMAP_SITE_ORIGIN = "https://www.openstreetmap.org"
export const TIANDITU_DOMAIN = "tianditu.gov.cn"

/** The tile server wants to know whom to ask when an application misbehaves. */
export const CONTACT_ADDRESS = "https://corvane.example/configurator"
