// What the page of an item shows beyond the list. What agents read is long, and loads only here.
import { findMcpConnectorPreset } from '@tarn/shared/mcpConnectors'
import { getLanguage } from '@/i18n'
import type { Computer } from '../adapter/computer'
import type { AskOptions } from '../link/ask'
import { TarnRpcError, UNSUPPORTED } from '../link/failures'
import { connectorSetup, discoveryCwd, type InProject, marketplaceOf, refOf, SLOW } from './lookups'
import { TARN_DEVELOPER_PLUGIN_COPY, TARN_DEVELOPER_PLUGIN_ID } from './official/developerPlugin'
import { TARN_GUIDE_PLUGIN_COPY } from './official/guidePlugin'
import { copyIn } from './official/officialItems'
import type { LocalizedText, OfficialPluginCopy, OfficialSkill } from './official/officialPlugin'
import type { AppDetail, AppRef, AppSignIn, ConnectorTool, CredentialField } from './records'
import { findTarnServicePlugin } from './services/servicePlugins'
import { type ConnectFields, connectFields, mcpConnectorTools, pluginDetail, skillFile } from './shapes'
import { webLinks } from './webAddress'

/**
 * Loads the details of one item when its page opens. `detail` picks a loader by the kind of the
 * reference: hosted apps, connectors, plugins and skills ask the computer, while services and
 * official plugins take their texts from modules that are imported on demand. The loaders return
 * partial `AppDetail` objects, in which a missing field means that there is nothing to show.
 * `signIn` and `connected` come from the caller and decide which requests are worth sending for
 * apps and connectors.
 */
interface DetailQuestion extends InProject {
  ref: AppRef
  signIn?: AppSignIn
  connected?: boolean
}

/**
 * The options reach the requests for plugins and skills, but not those for hosted apps and
 * connectors.
 */
export async function detail(
  computer: Computer,
  question: DetailQuestion,
  options?: AskOptions,
): Promise<AppDetail> {
  const ref = refOf(question.ref)
  switch (ref.kind) {
    case 'app':
      // Fields are requested just for apps that sign in with a form. For other apps, no request is
      // sent and the page gets no extra data.
      return question.signIn === 'fields' ? appDetail(computer, ref.slug) : {}
    case 'connector':
      return connectorDetail(computer, ref, question)
    case 'service':
      return serviceDetail(ref.pluginId)
    case 'official':
      return officialDetail(ref.pluginId)
    case 'plugin':
      return pluginDetailOf(computer, ref, question, options)
    case 'skill':
      return skillDetail(computer, ref, question, options)
    default:
      // A newer computer's item: its page shows what the list says.
      return {}
  }
}

// ---- Hosted apps

async function appDetail(computer: Computer, toolkitSlug: string): Promise<AppDetail> {
  // A failure isn't caught here, because the form can't be shown without its fields. Failures of a
  // connector's setup or tools are handled differently below.
  const { fields, helpUrl } = await computer.ask('tarnApps.connectFields', { toolkitSlug }, connectFields)
  return { fields: credentialFields(fields), links: webLinks({ docs: helpUrl }) }
}

/**
 * An empty label is replaced by the field's name, so that the input is never without a caption if
 * it has a name. A blank description is left out.
 */
export function credentialFields(fields: ConnectFields['fields']): CredentialField[] {
  return fields.map(({ name, label, description, secret, required }) => ({
    name,
    label: label || name,
    ...(description?.trim() && { description: description.trim() }),
    secret,
    required,
  }))
}

// ---- Connectors

type RefOf<Kind extends AppRef['kind']> = Extract<AppRef, { kind: Kind }>

async function connectorDetail(
  computer: Computer,
  { presetId, connectorId }: RefOf<'connector'>,
  { signIn, connected }: DetailQuestion,
): Promise<AppDetail> {
  // A custom connector has no preset. Its way of signing in can then be taken from `signIn` alone.
  const preset = findMcpConnectorPreset(presetId)
  const usesOwnApp = preset?.requiresOwnApp === true || signIn === 'ownApp'
  // A known preset decides by itself: it signs in by browser unless it takes an API key, whatever
  // `signIn` says. Without a preset, "ownApp" and "browser" count as browser sign-in, and "fields"
  // doesn't, so the setup isn't requested for it.
  const signsInBrowser = preset ? !preset.apiKey : usesOwnApp || signIn === 'browser'
  // Without it, the sign-in itself shows whether it ends here.
  const [setup, tools] = await Promise.all([
    signsInBrowser ? connectorSetup(computer).catch(() => null) : null,
    connected && connectorId ? connectorToolsOf(computer, connectorId) : null,
  ])
  // Spreading null or false adds nothing, so parts that failed or weren't requested simply stay
  // out. For example, a connector that signs in by browser without its own app gets
  // `signInReachable`, but no `redirectUrl`.
  return {
    ...tools,
    ...(setup && usesOwnApp && { redirectUrl: setup.redirectUrl }),
    ...(setup && { signInReachable: setup.signInReachable }),
  }
}

/**
 * Failed requests are turned into a result here, so that a computer without tool support doesn't
 * also cost the page its sign-in data in `Promise.all`.
 */
async function connectorToolsOf(computer: Computer, connectorId: string): Promise<AppDetail> {
  try {
    const asked = computer.ask('server.listMcpConnectorTools', { connectorId }, mcpConnectorTools, SLOW)
    // The answer must be awaited inside the `try` block. If the promise were returned instead, its
    // rejection would bypass the `catch`.
    const { tools, truncated } = await asked
    return { tools: connectorTools(tools), ...(truncated && { toolsTruncated: true }) }
  } catch (failure) {
    // The page then says nothing of tools.
    const isOutdated = failure instanceof TarnRpcError && failure.code === UNSUPPORTED
    return isOutdated ? { toolsNeedUpdate: true } : {}
  }
}

/**
 * Builds new objects with these three fields, so other fields of a tool are dropped. A title of
 * blanks disappears instead of being shown as an empty line.
 */
export function connectorTools(tools: readonly ConnectorTool[]): ConnectorTool[] {
  return tools.map(({ name, title, description }) => ({
    name,
    ...(title?.trim() && { title: title.trim() }),
    ...(description?.trim() && { description: description.trim() }),
  }))
}

// ---- Services and official plugins

async function serviceDetail(pluginId: string): Promise<AppDetail> {
  const plugin = findTarnServicePlugin(pluginId)
  if (!plugin) return {}
  // Imported after the check above, so an unknown plugin ID doesn't load the skill texts.
  const { serviceSkill } = await import('./services/serviceSkills')
  return { markdown: serviceSkill(plugin).body }
}

async function officialDetail(pluginId: string): Promise<AppDetail> {
  // An ID other than the developer plugin's gets the guide's texts. A further official plugin
  // therefore needs its own branch here.
  if (pluginId === TARN_DEVELOPER_PLUGIN_ID) {
    const { TARN_DEVELOPER_SKILLS, tarnDeveloperSkillMarkdown } = await import('./official/developerSkill')
    return ofSkills(TARN_DEVELOPER_PLUGIN_COPY, TARN_DEVELOPER_SKILLS, tarnDeveloperSkillMarkdown)
  }
  const { TARN_GUIDE_SKILLS, tarnGuideSkillMarkdown } = await import('./official/guideSkills')
  return ofSkills(TARN_GUIDE_PLUGIN_COPY, TARN_GUIDE_SKILLS, tarnGuideSkillMarkdown)
}

function ofSkills(
  copies: Readonly<Record<keyof LocalizedText, OfficialPluginCopy>>,
  skills: readonly OfficialSkill[],
  markdownOf: (skill: OfficialSkill) => string,
): AppDetail {
  const { longDescription, capabilities } = copyIn(copies, getLanguage())
  // Undefined for an empty list, and `markdown` is then left out. If there are several skills, the
  // page gets the text of the first one and the names of all.
  const [first] = skills
  return {
    about: longDescription,
    ...(first && { markdown: markdownOf(first) }),
    skills: skills.map(({ name }) => name),
    capabilities: [...capabilities],
  }
}

// ---- Plugins and skills

async function pluginDetailOf(
  computer: Computer,
  ref: RefOf<'plugin'>,
  place: InProject,
  options?: AskOptions,
): Promise<AppDetail> {
  const { provider, pluginName } = ref
  // Holds an object, not a path. It is spread into the request, and may lack a `cwd`.
  const cwd = await discoveryCwd(computer, place)
  return pluginDetailAt(computer, { provider, pluginName, ...marketplaceOf(ref), ...cwd }, options)
}

/** What it brings, by its name and place. */
export async function pluginDetailAt(
  computer: Computer,
  request: object,
  options?: AskOptions,
): Promise<AppDetail> {
  // The caller's options come last, so they override the defaults for slow requests.
  const { plugin } = await computer.ask('provider.readPlugin', request, pluginDetail, { ...SLOW, ...options })
  const shown = plugin.summary?.interface
  // Uses `||` so that a blank description also falls back. For example, a description of two
  // spaces is trimmed to an empty string, and the long description is used.
  const about = plugin.description?.trim() || shown?.longDescription?.trim()
  return {
    ...(about && { about }),
    skills: plugin.skills.map(({ name }) => name),
    apps: plugin.apps.map(({ name }) => name),
    servers: plugin.mcpServers,
    capabilities: shown?.capabilities ?? [],
  }
}

async function skillDetail(
  computer: Computer,
  { provider, name, path }: RefOf<'skill'>,
  place: InProject,
  options?: AskOptions,
): Promise<AppDetail> {
  const { cwd } = await discoveryCwd(computer, place)
  // A skill is read relative to a folder. Without one, the page stays without text and no request
  // is sent.
  if (!cwd) return {}
  const question = { provider, cwd, name, path }
  const { contents } = await computer.ask('provider.readSkill', question, skillFile, options)
  return { markdown: contents }
}
