// Loads what an item's page shows in addition to the list, such as the long instructions for agents.
import { findMcpConnectorPreset } from '@tarn/shared/mcpConnectors'
import { getLanguage } from '@/i18n'
import type { ComputerClient } from '../adapter/computerClient'
import { TarnRpcError, UNSUPPORTED } from '../link/requestErrors'
import type { RequestOptionsWithTimeout } from '../link/validatedRequests'
import {
  connectorSetup,
  discoveryCwd,
  marketplaceOf,
  refOf,
  SLOW_REQUEST_OPTIONS,
  type WithOptionalProjectId,
} from './appQueries'
import {
  type CredentialFieldsResponse,
  connectorToolsShape,
  credentialFieldsResponseShape,
  pluginDetailShape,
  skillFileShape,
} from './appResponseShapes'
import type { AppDetail, AppRef, AppSignInMethod, ConnectorTool, CredentialField } from './appsListingTypes'
import { TARN_DEVELOPER_PLUGIN_COPY, TARN_DEVELOPER_PLUGIN_ID } from './official/developerPlugin'
import { TARN_GUIDE_PLUGIN_COPY } from './official/guidePlugin'
import { selectTextsForLanguage } from './official/officialAppItems'
import type { LocalizedText, OfficialPluginCopy, OfficialSkill } from './official/officialPlugin'
import { findTarnServicePlugin } from './services/servicePlugins'
import { createAppLinks } from './webUrls'

/**
 * Gathers the additional data for an item's page, from the computer or from texts that ship with
 * the app. `fetchItemDetail` resolves the reference and hands it to the loader for its kind, which
 * returns just the `AppDetail` fields it could fill. Connectors combine two independent requests
 * and tolerate the failure of either, whereas failed requests for hosted apps, plugins and skills
 * reach the caller. Plugins and skills first need a folder from `discoveryCwd`, and a skill can't
 * be read without it.
 */
interface ItemDetailParams extends WithOptionalProjectId {
  ref: AppRef
  signIn?: AppSignInMethod
  connected?: boolean
}

/**
 * An empty object is a normal result: the page then shows what the list already contains.
 * `options` applies to the `provider.readPlugin` and `provider.readSkill` requests, not to those
 * for hosted apps and connectors.
 */
export async function fetchItemDetail(
  computer: ComputerClient,
  params: ItemDetailParams,
  options?: RequestOptionsWithTimeout,
): Promise<AppDetail> {
  const ref = refOf(params.ref)
  switch (ref.kind) {
    case 'app':
      // Other ways of signing in need no form, so the request for its fields is skipped.
      return params.signIn === 'fields' ? fetchHostedAppDetail(computer, ref.slug) : {}
    case 'connector':
      return fetchConnectorDetail(computer, ref, params)
    case 'service':
      return loadServiceDetail(ref.pluginId)
    case 'official':
      return loadOfficialDetail(ref.pluginId)
    case 'plugin':
      return fetchPluginDetailByRef(computer, ref, params, options)
    case 'skill':
      return fetchSkillDetail(computer, ref, params, options)
    default:
      // This kind of item is only known to newer versions. Its page just shows the data from the list.
      return {}
  }
}

// ---- Hosted apps

async function fetchHostedAppDetail(computer: ComputerClient, toolkitSlug: string): Promise<AppDetail> {
  // The help link arrives together with the fields and becomes the documentation link of the page.
  const { fields, helpUrl } = await computer.query(
    'tarnApps.connectFields',
    { toolkitSlug },
    credentialFieldsResponseShape,
  )
  return { fields: credentialFields(fields), links: createAppLinks({ docs: helpUrl }) }
}

export function credentialFields(responseFields: CredentialFieldsResponse['fields']): CredentialField[] {
  // Uses `||` for the label, so an empty one is replaced as well. For example, a field named
  // "token" with an empty label is labelled "token". A description of blanks is omitted rather
  // than kept as an empty string.
  return responseFields.map(({ name, label, description, secret, required }) => ({
    name,
    label: label || name,
    ...(description?.trim() && { description: description.trim() }),
    secret,
    required,
  }))
}

// ---- Connectors

type RefOf<Kind extends AppRef['kind']> = Extract<AppRef, { kind: Kind }>

async function fetchConnectorDetail(
  computer: ComputerClient,
  { presetId, connectorId }: RefOf<'connector'>,
  { signIn, connected }: ItemDetailParams,
): Promise<AppDetail> {
  const preset = findMcpConnectorPreset(presetId)
  // Either source is enough: the preset may demand the user's own app, or the item may say so,
  // which is how a custom connector without a preset gets here.
  const usesOwnApp = preset?.requiresOwnApp === true || signIn === 'ownApp'
  // For a preset, just its `apiKey` counts. For example, a preset without a key needs the setup
  // even if `signIn` is undefined, while a custom connector with an undefined `signIn` doesn't
  // request it.
  const signsInBrowser = preset ? !preset.apiKey : usesOwnApp || signIn === 'browser'
  // If the setup can't be read, the page doesn't say whether the sign-in can finish on this phone.
  const [setup, tools] = await Promise.all([
    signsInBrowser ? connectorSetup(computer).catch(() => null) : null,
    connected && connectorId ? connectorToolsOf(computer, connectorId) : null,
  ])
  // The redirect URL is needed for registering one's own app, so it is left out for other
  // connectors. `signInReachable` is added whenever the setup was read, even if its value is
  // false. If `tools` is null, spreading it has no effect.
  return {
    ...tools,
    ...(setup && usesOwnApp && { redirectUrl: setup.redirectUrl }),
    ...(setup && { signInReachable: setup.signInReachable }),
  }
}

/**
 * Called for connected connectors that have an ID. It converts a failed request to a result,
 * because a rejection would make `Promise.all` reject and the setup would be lost too.
 */
async function connectorToolsOf(computer: ComputerClient, connectorId: string): Promise<AppDetail> {
  try {
    const response = computer.query(
      'server.listMcpConnectorTools',
      { connectorId },
      connectorToolsShape,
      SLOW_REQUEST_OPTIONS,
    )
    // Awaiting here, within the `try` block, is what lets the `catch` below see a failed request.
    const { tools, truncated } = await response
    return { tools: connectorTools(tools), ...(truncated && { toolsTruncated: true }) }
  } catch (failure) {
    // Only report an outdated computer. After any other failure, the page doesn't mention tools.
    const isOutdated = failure instanceof TarnRpcError && failure.code === UNSUPPORTED
    // The flag lets the page tell an outdated computer apart from a connector whose tools couldn't
    // be loaded.
    return isOutdated ? { toolsNeedUpdate: true } : {}
  }
}

/** Trims the texts, and leaves out blank ones. */
export function connectorTools(toolsToTrim: readonly ConnectorTool[]): ConnectorTool[] {
  // Copies the three fields by name, so further fields in the response don't reach the page.
  return toolsToTrim.map(({ name, title, description }) => ({
    name,
    ...(title?.trim() && { title: title.trim() }),
    ...(description?.trim() && { description: description.trim() }),
  }))
}

// ---- Services and official plugins

async function loadServiceDetail(pluginId: string): Promise<AppDetail> {
  const plugin = findTarnServicePlugin(pluginId)
  // An unknown ID isn't an error. Returning before the import also avoids loading the skill module
  // for nothing.
  if (!plugin) return {}
  const { createServiceSkill } = await import('./services/serviceSkills')
  return { markdown: createServiceSkill(plugin).body }
}

async function loadOfficialDetail(pluginId: string): Promise<AppDetail> {
  // The guide is the default for the remaining IDs, so the developer plugin must be checked first.
  // Each branch imports just its own skill texts.
  if (pluginId === TARN_DEVELOPER_PLUGIN_ID) {
    const { TARN_DEVELOPER_SKILLS, tarnDeveloperSkillMarkdown } = await import('./official/developerSkill')
    return officialPluginDetail(TARN_DEVELOPER_PLUGIN_COPY, TARN_DEVELOPER_SKILLS, tarnDeveloperSkillMarkdown)
  }
  const { TARN_GUIDE_SKILLS, tarnGuideSkillMarkdown } = await import('./official/guideSkills')
  return officialPluginDetail(TARN_GUIDE_PLUGIN_COPY, TARN_GUIDE_SKILLS, tarnGuideSkillMarkdown)
}

function officialPluginDetail(
  copies: Readonly<Record<keyof LocalizedText, OfficialPluginCopy>>,
  skills: readonly OfficialSkill[],
  markdownOf: (skill: OfficialSkill) => string,
): AppDetail {
  const { longDescription, capabilities } = selectTextsForLanguage(copies, getLanguage())
  // With an empty list this is undefined, and the result has no `markdown`. Otherwise the order of
  // the skills decides whose text is shown, while `skills` names them all.
  const [mainSkill] = skills
  return {
    about: longDescription,
    ...(mainSkill && { markdown: markdownOf(mainSkill) }),
    skills: skills.map(({ name }) => name),
    capabilities: [...capabilities],
  }
}

// ---- Plugins and skills

async function fetchPluginDetailByRef(
  computer: ComputerClient,
  ref: RefOf<'plugin'>,
  project: WithOptionalProjectId,
  options?: RequestOptionsWithTimeout,
): Promise<AppDetail> {
  const { provider, pluginName } = ref
  // The whole result is kept and spread into the request below, so a missing folder just leaves
  // the field out or undefined. Unlike for a skill, the request is sent anyway.
  const cwd = await discoveryCwd(computer, project)
  return fetchPluginDetail(computer, { provider, pluginName, ...marketplaceOf(ref), ...cwd }, options)
}

/** Loads what a plugin contains. `request` identifies the plugin and its marketplace. */
export async function fetchPluginDetail(
  computer: ComputerClient,
  request: object,
  options?: RequestOptionsWithTimeout,
): Promise<AppDetail> {
  // `options` is spread last, so a timeout from the caller replaces the one for slow requests.
  const { plugin } = await computer.query('provider.readPlugin', request, pluginDetailShape, {
    ...SLOW_REQUEST_OPTIONS,
    ...options,
  })
  // The summary and its presentation are both optional, so the texts and capabilities below need
  // fallbacks.
  const presentation = plugin.summary?.interface
  // The plugin's own description wins unless it is blank. If both texts are blank or missing,
  // `about` is left out, whereas missing capabilities become an empty list.
  const about = plugin.description?.trim() || presentation?.longDescription?.trim()
  return {
    ...(about && { about }),
    skills: plugin.skills.map(({ name }) => name),
    apps: plugin.apps.map(({ name }) => name),
    servers: plugin.mcpServers,
    capabilities: presentation?.capabilities ?? [],
  }
}

async function fetchSkillDetail(
  computer: ComputerClient,
  { provider, name, path }: RefOf<'skill'>,
  project: WithOptionalProjectId,
  options?: RequestOptionsWithTimeout,
): Promise<AppDetail> {
  const { cwd } = await discoveryCwd(computer, project)
  // The request needs a folder, so without one the page gets no text instead of an error.
  if (!cwd) return {}
  const payload = { provider, cwd, name, path }
  const { contents } = await computer.query('provider.readSkill', payload, skillFileShape, options)
  return { markdown: contents }
}
