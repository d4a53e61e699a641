// What a page of the interface may load, and from where.
import {
  FEEDBACK_PATH,
  FEEDBACK_SERVICE_ORIGIN,
  FIRMWARE_SERVER_ORIGIN,
  GOOGLE_TILE_ORIGIN,
  OPENSTREETMAP_SITE_ORIGIN,
  OPENSTREETMAP_TILE_HOST,
  TIANDITU_DOMAIN,
} from "../../basics/outsideAddresses"

/**
 * Brings its own trailing space, because connect-src puts "ws:" directly after it. Without an
 * origin, no bare path is left in the list.
 */
const FEEDBACK = FEEDBACK_SERVICE_ORIGIN && `${FEEDBACK_SERVICE_ORIGIN}${FEEDBACK_PATH} `
/**
 * A wildcard covers subdomains but not the host itself, so both are named.
 */
const OPENSTREETMAP_TILES = `https://${OPENSTREETMAP_TILE_HOST} https://*.${OPENSTREETMAP_TILE_HOST}`

export const contentSecurityPolicy = (mapPagesOrigin: string): string =>
  [
    "default-src 'self'",
    "script-src 'self'",
    `connect-src 'self' ${FEEDBACK}ws: wss: data: ${GOOGLE_TILE_ORIGIN} ${FIRMWARE_SERVER_ORIGIN}`,
    `img-src 'self' data: blob: ${GOOGLE_TILE_ORIGIN} ${OPENSTREETMAP_TILES} https://*.${TIANDITU_DOMAIN}`,
    "style-src 'self' 'unsafe-inline'",
    "font-src 'self' data:",
    "worker-src 'self'",
    "manifest-src 'self'",
    `frame-src 'self' ${mapPagesOrigin} ${OPENSTREETMAP_SITE_ORIGIN}`,
    "object-src 'none'",
    "base-uri 'self'",
    "frame-ancestors 'none'",
  ].join("; ")
