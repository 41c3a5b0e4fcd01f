// The faces (avatars) and colors of Tarnbots. The computer stores both as keys, which may be any text.
import type { TextKey } from '@/i18n'
import type { RoomMember } from '../adapter/workspaceCatalog'

export interface TarnbotFace {
  key: string
  label: TextKey
  /** The default color of the face, as a key of `TARNBOT_TONES`. */
  tone: string
}

const PEBBLE: TarnbotFace = { key: 'tarnbot-pebble', label: 'Tarn', tone: 'default' }

export const TARNBOT_FACES: readonly TarnbotFace[] = [
  PEBBLE,
  { key: 'tarnbot-kid-block', label: 'Block kid', tone: 'coral' },
  { key: 'tarnbot-kid-cat', label: 'Cat kid', tone: 'coral' },
  { key: 'tarnbot-kid-robot', label: 'Robot kid', tone: 'coral' },
  { key: 'tarnbot-kid-dog', label: 'Dog kid', tone: 'coral' },
  { key: 'tarnbot-kid-chick', label: 'Chick kid', tone: 'coral' },
  { key: 'tarnbot-kid-penguin', label: 'Penguin kid', tone: 'coral' },
  { key: 'tarnbot-sprout', label: 'Sprout', tone: 'green' },
  { key: 'tarnbot-orbit', label: 'Orbit', tone: 'blue' },
  { key: 'tarnbot-bloom', label: 'Bloom', tone: 'rose' },
  { key: 'tarnbot-lantern', label: 'Lantern', tone: 'amber' },
  { key: 'tarnbot-moth', label: 'Moth', tone: 'violet' },
  { key: 'tarnbot-cloud', label: 'Cloud', tone: 'blue' },
  { key: 'tarnbot-fox', label: 'Fox', tone: 'orange' },
  { key: 'tarnbot-spark', label: 'Spark', tone: 'mint' },
  { key: 'tarnbot-prism', label: 'Prism', tone: 'jade' },
  { key: 'tarnbot-drop', label: 'Drop', tone: 'teal' },
]

/** Shown for every face that this app version doesn't know. */
export const DEFAULT_FACE = PEBBLE.key

export const TARNBOT_TONES: ReadonlyMap<string, string> = new Map([
  ['default', '#9955ff'],
  ['coral', '#ff5e4b'],
  ['tarn', '#5a873b'],
  ['mint', '#05c988'],
  ['jade', '#10c58c'],
  ['teal', '#16bda7'],
  ['green', '#68866e'],
  ['blue', '#718fa8'],
  ['cyan', '#718fa8'],
  ['amber', '#b28b4d'],
  ['orange', '#b28b4d'],
  ['violet', '#a66aff'],
  ['rose', '#a66aff'],
  ['plum', '#7b6a8d'],
  ['clay', '#a8665c'],
  ['rust', '#b0683a'],
  ['ochre', '#b2833a'],
  ['slate', '#577689'],
  ['lake', '#3f8584'],
  ['stone', '#857f77'],
])

/** Used for every color key that this app version doesn't know. */
export const DEFAULT_INK = '#9955ff'

export interface TarnbotColorChoice {
  /** Null selects the default color of the Tarnbot's face. */
  key: string | null
  label: TextKey
}

export const TARNBOT_COLORS: readonly TarnbotColorChoice[] = [
  { key: null, label: 'Its own colour' },
  { key: 'default', label: 'Purple' },
  { key: 'blue', label: 'Blue' },
  { key: 'green', label: 'Green' },
  { key: 'amber', label: 'Amber' },
]

const faceByKey: ReadonlyMap<string, TarnbotFace> = new Map(TARNBOT_FACES.map(face => [face.key, face]))

export function faceOf(faceKey: string | null | undefined): TarnbotFace {
  return faceByKey.get(faceKey ?? '') ?? PEBBLE
}

/**
 * True for the faces of the "kid" series, including those that this app version doesn't know. Unknown ones are drawn as
 * the default face, but in the color of the series.
 */
export function isKidFace(faceKey: unknown): boolean {
  return typeof faceKey === 'string' && faceKey.startsWith('tarnbot-kid-')
}

/** Returns the color to draw with, for the keys of the face and of the color that the user chose. */
export function tarnbotInk(
  faceKey: string | null | undefined,
  chosenColorKey: string | null | undefined,
): string {
  const colorKey = chosenColorKey || (isKidFace(faceKey) ? 'coral' : faceOf(faceKey).tone)
  return TARNBOT_TONES.get(colorKey) ?? DEFAULT_INK
}

/** A member as the computer describes it. `icon` and `color` are keys, which may be unknown to this app version. */
interface RoomMemberAppearance {
  id: string
  name: string
  icon?: string | null
  color?: string | null
}

/** Returns the member as rooms show it, with a face that can be drawn, and its color as a hex code. */
export function faceOfMember({ id, name, icon, color }: RoomMemberAppearance): RoomMember {
  return { id, name, icon: faceOf(icon).key, color: tarnbotInk(icon, color) }
}
