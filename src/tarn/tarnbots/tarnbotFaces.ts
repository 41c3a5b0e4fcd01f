// The faces that a Tarnbot can wear, and its colour. Both come from the computer as keys, which may be any text.
import type { TextKey } from '@/i18n'
import type { RoomMember } from '../adapter/records'

export interface TarnbotFace {
  key: string
  label: TextKey
  /** A key of `TARNBOT_TONES`: the colour that the face has by itself. */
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

/** Stands for every face that this phone doesn't know. */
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

/** The colour of a tone that this phone doesn't know. */
export const DEFAULT_INK = '#9955ff'

export interface TarnbotColorChoice {
  /** Null leaves the face in its own tone. */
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

/** Also for one that this phone doesn't know: it is drawn as another face, but keeps its kind's colour. */
export function isKidFace(faceKey: unknown): boolean {
  return typeof faceKey === 'string' && faceKey.startsWith('tarnbot-kid-')
}

/** The colour to draw with, of a face key and the colour key that was chosen for it. */
export function tarnbotInk(
  faceKey: string | null | undefined,
  chosenColorKey: string | null | undefined,
): string {
  const tone = chosenColorKey || (isKidFace(faceKey) ? 'coral' : faceOf(faceKey).tone)
  return TARNBOT_TONES.get(tone) ?? DEFAULT_INK
}

interface RoomMemberAppearance {
  id: string
  name: string
  icon?: string | null
  color?: string | null
}

export function faceOfMember({ id, name, icon, color }: RoomMemberAppearance): RoomMember {
  return { id, name, icon: faceOf(icon).key, color: tarnbotInk(icon, color) }
}
