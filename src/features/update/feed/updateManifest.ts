// The file that names the latest release: what it holds, and what in it refuses the whole.
import type { MobileUpdateManifest } from '../types'
import { compareSemver, parseSemver } from './semver'

type Fields = Record<string, unknown>

const DATE = /^\d{4}-\d\d-\d\d(?:T\d\d:\d\d:\d\d(?:\.\d+)?(?:Z|[+-]\d\d:\d\d))?$/
const SHA256 = /^[\da-f]{64}$/

const isCount = (value: unknown): value is number => Number.isInteger(value) && Number(value) > 0
const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '')
const refuse = (reason: string): never => {
  throw new Error(reason)
}

export function parseTarnMobileUpdateManifest(text: string): MobileUpdateManifest {
  const fields = jsonObject(text)
  const { schemaVersion, platform, channel, buildNumber } = fields
  if (schemaVersion !== 1) refuse(`Unsupported mobile update schemaVersion: ${schemaVersion}`)
  if (platform !== 'android' && platform !== 'ios')
    return refuse(`Unsupported mobile update platform: ${platform}`)
  if (channel !== 'stable') refuse(`Unsupported mobile update channel: ${channel}`)
  if (typeof fields.version !== 'string') refuse('Manifest missing version.')
  const version = trimmed(fields.version)
  parseSemver(version)
  if (!isCount(buildNumber)) return refuse(`Invalid mobile update buildNumber: ${buildNumber}`)
  const releaseDate = trimmed(fields.releaseDate)
  if (!DATE.test(releaseDate)) refuse(`Invalid mobile update releaseDate: ${fields.releaseDate}`)
  return {
    schemaVersion: 1,
    platform,
    channel: 'stable',
    version,
    buildNumber,
    releaseDate,
    releaseNotes: notesOf(fields.releaseNotes),
    ...minimum(fields),
    ...(platform === 'android' && packageOf(fields)),
  }
}

function jsonObject(text: string): Fields {
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    return refuse('Invalid mobile update manifest JSON.')
  }
  if (!isObject(value)) return refuse('Mobile update manifest must be a JSON object.')
  return value
}

const isObject = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

function notesOf(value: unknown): MobileUpdateManifest['releaseNotes'] {
  if (!isObject(value)) return refuse('Manifest missing releaseNotes.')
  const [zh, en] = [trimmed(value.zh), trimmed(value.en)]
  if (!zh || !en) refuse('Manifest releaseNotes.zh and releaseNotes.en must be non-empty.')
  return { zh, en }
}

function minimum(fields: Fields): Pick<MobileUpdateManifest, 'minSupportedVersion'> {
  if (!Object.hasOwn(fields, 'minSupportedVersion')) return {}
  if (typeof fields.minSupportedVersion !== 'string') refuse('Invalid minSupportedVersion.')
  const minSupportedVersion = trimmed(fields.minSupportedVersion)
  parseSemver(minSupportedVersion)
  return { minSupportedVersion }
}

function packageOf(fields: Fields): Partial<MobileUpdateManifest> {
  const fileName = packageName(fields.fileName, 'fileName', ['apk'])
  const path = packageName(fields.path ?? fileName, 'path', ['apk'])
  if (path !== fileName) refuse(`Manifest path (${path}) must match fileName (${fileName}).`)
  const mirrorPath = Object.hasOwn(fields, 'mirrorPath') && {
    mirrorPath: packageName(fields.mirrorPath, 'mirrorPath', ['apk', 'bin']),
  }
  const { size } = fields
  if (!isCount(size)) return refuse(`Invalid mobile APK size: ${size}`)
  const sha256 = trimmed(fields.sha256)
  if (!SHA256.test(sha256)) refuse('Manifest sha256 must be 64 lowercase hex characters.')
  return { fileName, path, ...mirrorPath, size, sha256 }
}

/** One plain name: it becomes the end of an address and the name of a file on the phone. */
export function packageName(value: unknown, field: string, endings: readonly ('apk' | 'bin')[]): string {
  const name = trimmed(value)
  if (!name) refuse(`Manifest missing ${field}.`)
  const isSafe = /^[A-Za-z\d][\w.-]*$/.test(name) && !name.includes('..')
  if (!isSafe || !endings.some(ending => name.endsWith(`.${ending}`))) {
    const allowed = endings.map(ending => `.${ending}`).join(' or ')
    refuse(`Manifest ${field} must be a safe single-segment ${allowed} filename: ${name}`)
  }
  return name
}

export function isNewerMobileRelease(release: {
  candidate: MobileUpdateManifest
  currentVersion: string
  currentBuildNumber?: number | undefined
}): boolean {
  const { candidate, currentVersion, currentBuildNumber } = release
  const order = compareSemver(candidate.version, currentVersion)
  if (order !== 0) return order > 0
  return currentBuildNumber !== undefined && candidate.buildNumber > currentBuildNumber
}
