// Labels and messages of the apps screens.

import { type PlaceholderValues, type TextKey, t, tMaybe } from '@/i18n'
import { detailedFailure } from '@/i18n/failures/detailedFailureText'
import { UPDATE_TARN } from '@/i18n/failures/knownFailureMessages'
import type {
  AppItem,
  AppItemState,
  AppKind,
  AppLink,
  AppShelfKey,
  AppsNotice,
} from '@/tarn/apps/appsListingTypes'

/**
 * The fallback for all kinds. It has to contain every state, because the tables for single kinds
 * name only the states whose text differs.
 */
const STATE_LABELS: Readonly<Record<AppItemState, TextKey>> = {
  connected: 'Connected',
  disabled: 'Turned off',
  attention: 'Reconnect',
  unavailable: 'Unavailable',
  pending: 'Connect',
  available: 'Connect',
}
const PLUGIN_STATE_LABELS: Partial<Record<AppItemState, TextKey>> = {
  connected: 'Installed',
  pending: 'Install',
  available: 'Install',
}
const SKILL_STATE_LABELS: Partial<Record<AppItemState, TextKey>> = { connected: 'Enabled' }
/**
 * Apps and connectors have no entry here and use the general labels.
 */
const STATE_LABELS_BY_KIND: Partial<Record<AppKind, typeof PLUGIN_STATE_LABELS>> = {
  plugin: PLUGIN_STATE_LABELS,
  service: PLUGIN_STATE_LABELS,
  skill: SKILL_STATE_LABELS,
}

/** The item's status, or the action that the user can take. */
export function actionLabel({ kind, state }: Pick<AppItem, 'kind' | 'state'>): string {
  // Looks in the table of the kind first, then in the general one. A connected plugin is
  // "Installed", but a plugin that needs attention has no text of its own and gets "Reconnect".
  return t(STATE_LABELS_BY_KIND[kind]?.[state] ?? STATE_LABELS[state])
}

export function removeLabel({ kind, address }: AppItem): string {
  // The address is checked before the kind, so an item that has one is removed as a connector
  // whatever its kind.
  if (address) return t('Remove connector')
  return kind === 'service' || kind === 'plugin' ? t('Uninstall') : t('Disconnect')
}

const KIND_LABELS: Readonly<Record<AppKind, TextKey>> = {
  app: 'Tarn app',
  connector: 'Connector',
  service: 'Tarn plugin',
  plugin: 'Plugin',
  skill: 'Skill',
}

export function kindLabel({ kind, address, source }: AppItem): string {
  if (address) return t('Custom connector')
  const word = t(KIND_LABELS[kind])
  // The source is appended as received, without translation: "Skill · Codex".
  return source ? `${word} · ${source}` : word
}

/**
 * The record type requires a text for each label, so a label added to the type doesn't compile
 * until it has one here.
 */
const LINK_LABELS: Readonly<Record<AppLink['label'], TextKey>> = {
  docs: 'Documentation',
  website: 'Website',
  privacy: 'Privacy policy',
  terms: 'Terms of service',
  key: 'Get an API key',
  appSetup: 'Create your OAuth app',
}

export const linkLabel = ({ label }: AppLink) => t(LINK_LABELS[label])

/**
 * Says who provides an item. This depends only on where the item comes from, because a plugin can claim anything about
 * itself.
 */
export function originLabel({ kind, origin, address }: AppItem): string | null {
  // The origin is read for plugins only. Other items get a label only if they have an address, and
  // null means that there is nothing to show.
  if (kind !== 'plugin') return address ? t({ en: 'Custom', zh: '个人' }) : null
  if (origin === 'workspace') return t({ en: 'Workspace', zh: '工作区' })
  // A plugin without an origin counts as official, as it does in the filter of the plugins tab.
  return origin === 'personal' ? t({ en: 'Personal', zh: '个人' }) : t({ en: 'Official', zh: '官方' })
}

/**
 * The search includes this same translation, so users can find an item by the words they see.
 */
export const itemDescription = ({ description }: AppItem) => tMaybe(description)

/**
 * Contains "featured" as well, which is no category of an item but the key of a section that
 * `browse` adds.
 */
const SHELF_LABELS: Readonly<Record<'featured' | AppShelfKey, TextKey>> = {
  featured: 'Featured',
  life: 'Everyday services',
  developer: 'Developer tools',
  productivity: 'Productivity',
  communication: 'Communication',
  data: 'Data & analytics',
  research: 'Education & research',
  business: 'Business & operations',
  finance: 'Finance',
  creativity: 'Creativity',
  skills: 'Skills',
  other: 'Other',
}

export const shelfLabel = (shelfKey: 'featured' | AppShelfKey) => t(SHELF_LABELS[shelfKey])

/**
 * Covers every reason, so a notice about the hosted apps always has a text here and never reaches
 * the general sentence below.
 */
const HOSTED_APPS_NOTICES: Readonly<Record<AppsNotice['reason'], TextKey>> = {
  signIn: 'Sign in to Tarn on your computer to connect apps like Gmail, GitHub and Slack.',
  account: 'Tarn apps need a Tarn account you sign in to. Sign in on your computer.',
  unconfigured: 'Tarn apps are not set up on this computer.',
  unavailable: 'Tarn apps are unavailable right now.',
}

/**
 * The order of the checks matters: first the update message, then the texts for a certain list,
 * and last the computer's own message. For hosted apps, the fixed text therefore replaces a
 * message such as "timeout".
 */
export function noticeText({ source, reason, provider = '', message }: AppsNotice): string {
  // If Tarn on the computer is too old, none of the lists is available. Return the same text for all of them, so that
  // it is displayed only once.
  if (message === t(UPDATE_TARN)) return message
  // Without a provider the sentence would have a gap, so such a notice continues to the general
  // case.
  if (source === 'plugins' && provider)
    return t('{provider} plugins could not be listed on your computer.', { provider })
  if (source === 'apps') return t(HOSTED_APPS_NOTICES[reason])
  // Only this reason has a special text for connectors. Other reasons continue to the last line.
  if (source === 'connectors' && reason === 'account') {
    return t(
      'Sign in to Tarn on your computer with a mainland China phone number to add everyday services such as maps, rides and food orders.',
    )
  }
  // An empty message is replaced too, because `||` treats it like a missing one.
  return message || t('Part of the list could not be loaded.')
}

// ---- Failures

/** Error messages from the computer about connectors, and the texts to show instead. The first match counts. */
const CONNECTOR_FAILURES: readonly (readonly [said: RegExp, sentence: TextKey])[] = [
  [/^Tarn could not reach (.+)\.$/, 'Tarn could not reach {name}.'],
  [/^(.+) refused the connection\.$/, '{name} refused the connection.'],
  [/^(.+) did not return a valid MCP initialize response\.$/, '{name} did not answer as an MCP server.'],
  [/^(.+) answered with HTTP (\d+)\.$/, '{name} answered with an error (HTTP {status}).'],
  [
    /^(.+) did not accept this key\. Check that it is correct and enabled for its MCP service\.$/,
    '{name} did not accept this key. Check that it is correct and enabled for its MCP service.',
  ],
  [
    /^(.+) needs your own OAuth app\. Enter its client ID and secret\.$/,
    '{name} needs your own OAuth app. Enter its client ID and secret.',
  ],
  [/^(.+) did not accept Tarn's sign-in request\.$/, "{name} did not accept Tarn's sign-in request."],
  [/^(.+) did not offer a sign-in page\.$/, '{name} did not offer a sign-in page.'],
  [/^You can connect up to (\d+) connectors\.$/, 'You can connect up to {n} connectors.'],
]

/**
 * Returns the key and the values instead of a finished sentence, so the caller translates it. The
 * patterns cover the whole message, so extra text before or after it gives null.
 */
export function connectorFailure(errorMessage: string): { key: TextKey; values: PlaceholderValues } | null {
  for (const [errorPattern, key] of CONNECTOR_FAILURES) {
    const match = errorPattern.exec(errorMessage)
    if (match) {
      // The first group is a name in most patterns and a number in the last one, so it is passed
      // under both placeholders. "Notion answered with HTTP 503." gives the name "Notion" and the
      // status "503"; "You can connect up to 20 connectors." gives "20" for `n`. Patterns without
      // a second group leave the status empty.
      const [, first = '', status = ''] = match
      return { key, values: { name: first, n: first, status } }
    }
  }
  return null
}

/**
 * A map, because the codes come from outside: in a plain object, the code "constructor" would find
 * an inherited property instead of nothing.
 */
const TEXT_BY_ERROR_CODE = new Map<string, TextKey>([
  ['authentication_required', 'Sign in to Tarn on your computer first.'],
  ['apps_login_account_required', 'Sign in to Tarn on your computer first.'],
  ['apps_unconfigured', 'Tarn apps are not set up on this computer.'],
  ['apps_credentials_required', 'Fill in the required fields first.'],
  ['mcp-connector-api-key-required', 'Enter the API key first.'],
  ['mcp-connector-client-required', "Enter your OAuth app's client ID and secret first."],
])

/** The text that every apps screen shows for a failure. */
export function failureText(failure: unknown): string {
  const isError = failure instanceof Error
  // The message is tried before the code because its sentence can name the service, while the
  // texts by code are general. Only an Error is known to have a message.
  const connectorText = isError ? connectorFailure(failure.message) : null
  if (connectorText) return t(connectorText.key, connectorText.values)
  // An unknown or missing code finds nothing, and the original failure is passed on whole, not
  // only its message.
  const sentence = TEXT_BY_ERROR_CODE.get(errorCode(failure))
  if (sentence) return t(sentence)
  return detailedFailure(failure)
}

export function errorCode(failure: unknown): string {
  // Any value can be thrown, so its type is checked first: `in` throws on a text or a number, and
  // `typeof null` is "object". Other codes are converted, so 5 becomes "5".
  return typeof failure === 'object' && failure !== null && 'code' in failure ? String(failure.code) : ''
}
