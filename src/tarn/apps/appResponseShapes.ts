// Shapes of the computer's responses about connectors, services, hosted apps, plugins and skills.
import { fileTextShape } from '../files/fileShapes'
import {
  either,
  flag,
  id,
  list,
  nullable,
  number,
  optional,
  or,
  record,
  type ShapeValue,
  text,
} from '../shapes/shapes'

const textList = or(list(text), [])

// ---- Connectors

/** One connector in the response of `server.listMcpConnectors`. */
export const mcpConnectorShape = record({
  connectorId: id,
  presetId: nullable(text),
  name: or(text, ''),
  url: or(text, ''),
  /** "connected", or a word for the problem. */
  status: or(text, ''),
  serverName: or(text, ''),
  /** "api-key" or another kind of authentication. */
  authKind: optional(text),
  usesOwnOAuthApp: or(flag, false),
})
export type McpConnectorRecord = ShapeValue<typeof mcpConnectorShape>

/** Response of `server.getMcpConnectorSetup`. */
export const connectorSetupShape = record({ redirectUrl: id })

/** Response of `server.listMcpConnectorTools`. */
export const connectorToolsShape = record({
  tools: or(list(record({ name: id, title: optional(text), description: optional(text) })), []),
  truncated: or(flag, false),
})

/** Response of `server.connectMcpConnector`: the connector, or the URL of the page where the user signs in. */
export const connectConnectorResponseShape = record({
  connector: optional(record({ connectorId: id, presetId: nullable(text), url: or(text, '') })),
  authorizationUrl: optional(text),
})

// ---- Services

/** Response of `server.listTarnServicePlugins`. */
export const installedServicesShape = record({
  /** IDs of the installed services. */
  installed: textList,
  /** The skills that these services have installed. */
  skills: or(list(record({ path: id })), []),
})
export type ServicePluginsState = ShapeValue<typeof installedServicesShape>

/** Response of `server.getServicePluginAuthStatus`. */
export const serviceAuthStatusShape = record({
  loggedIn: or(flag, false),
  reauthorizationRequired: or(flag, false),
  /** Shown to the user exactly as received. */
  expiresAt: optional(text),
})
export type ServicePluginAuthStatus = ShapeValue<typeof serviceAuthStatusShape>

/** Response of `server.beginServicePluginQrAuth`. */
export const beginQrSignInResponseShape = record({
  /** "connected" if the computer is already signed in. */
  status: or(text, ''),
  qrImageDataUrl: optional(text),
  verificationUrl: optional(text),
  noticeUrl: optional(text),
  retryAfterSeconds: optional(number),
})
export type BeginQrSignInResponse = ShapeValue<typeof beginQrSignInResponseShape>

/** Response of `server.pollServicePluginQrAuth`. */
export const qrSignInStatusShape = record({
  /** "connected", "expired" or "failed". Any other value means that the user hasn't finished the sign-in yet. */
  status: or(text, ''),
  message: optional(text),
  retryAfterSeconds: optional(number),
})
export type QrSignInStatus = ShapeValue<typeof qrSignInStatusShape>

// ---- Hosted apps, such as Gmail. The computer calls them toolkits.

/** Response of `tarnApps.getStatus`. `availability` is "ready" or a code for the problem. */
export const appsStatusShape = record({ availability: or(text, '') })

const hostedAppShape = record({
  slug: id,
  name: id,
  description: or(text, ''),
  categories: textList,
  logoUrl: optional(text),
  signIn: or(text, ''),
  toolsCount: optional(number),
})
export type AppToolkit = ShapeValue<typeof hostedAppShape>
/** Response of `tarnApps.listToolkits`. */
export const hostedAppsShape = record({ toolkits: list(hostedAppShape) })

const hostedAppConnectionShape = record({
  connectionId: id,
  toolkitSlug: id,
  /** "active", "pending", "inactive" or another value. */
  status: or(text, ''),
  /** Text or a number. It is only compared, to find the newest connection. */
  createdAt: or(either(text, number), ''),
})
export type ToolkitConnection = ShapeValue<typeof hostedAppConnectionShape>
/** Response of `tarnApps.listConnections`. */
export const hostedAppConnectionsShape = record({ connections: list(hostedAppConnectionShape) })

/** Response of `tarnApps.connectFields`. */
export const credentialFieldsResponseShape = record({
  fields: or(
    list(
      record({
        name: id,
        label: or(text, ''),
        description: optional(text),
        secret: or(flag, true),
        required: or(flag, false),
      }),
    ),
    [],
  ),
  /** A page that explains where to find the values. */
  helpUrl: optional(text),
})
export type CredentialFieldsResponse = ShapeValue<typeof credentialFieldsResponseShape>

/** Response of `tarnApps.connect`. */
export const connectAppResponseShape = record({
  signInUrl: optional(text),
  connection: optional(record({ status: or(text, '') })),
})

// ---- Plugins

const pluginInterfaceShape = record({
  displayName: optional(text),
  shortDescription: optional(text),
  longDescription: optional(text),
  developerName: optional(text),
  category: optional(text),
  logoUrl: optional(text),
  logoUrlDark: optional(text),
  composerIconUrl: optional(text),
  websiteUrl: optional(text),
  privacyPolicyUrl: optional(text),
  termsOfServiceUrl: optional(text),
  capabilities: textList,
})

const pluginSummaryShape = record({
  id,
  name: id,
  installed: or(flag, false),
  enabled: or(flag, false),
  /** "INSTALLED_BY_DEFAULT", "NOT_AVAILABLE" or another value. */
  installPolicy: optional(text),
  /** "AVAILABLE" or another value. */
  availability: or(text, 'AVAILABLE'),
  keywords: textList,
  interface: optional(pluginInterfaceShape),
})
export type PluginSummary = ShapeValue<typeof pluginSummaryShape>

const marketplaceShape = record({
  name: id,
  /** The marketplace's folder. Null if it isn't on the computer. */
  path: nullable(text),
  interface: optional(record({ displayName: optional(text) })),
  plugins: or(list(pluginSummaryShape), []),
})
export type PluginMarketplace = ShapeValue<typeof marketplaceShape>

/** Response of `provider.listPlugins`. */
export const listPluginsResponseShape = record({
  marketplaces: or(list(marketplaceShape), []),
  marketplaceLoadErrors: or(list(record({ message: or(text, '') })), []),
  featuredPluginIds: textList,
})
export type PluginListing = ShapeValue<typeof listPluginsResponseShape>

/** Response of `provider.readPlugin`. */
export const pluginDetailShape = record({
  plugin: record({
    description: optional(text),
    summary: optional(record({ interface: optional(pluginInterfaceShape) })),
    skills: or(list(record({ name: id })), []),
    apps: or(list(record({ name: id })), []),
    /** Names of the plugin's MCP servers. */
    mcpServers: textList,
  }),
})

/** Response of `provider.installPlugin`. */
export const installPluginResponseShape = record({
  appsNeedingAuth: or(list(record({ name: id, installUrl: optional(text) })), []),
})

/** Response of `provider.getComposerCapabilities`. */
export const composerCapabilitiesShape = record({ supportsPluginDiscovery: or(flag, false) })

// ---- Skills

const skillShape = record({
  name: id,
  path: id,
  /** Where the skill comes from, for example "tarn", "codex" or "system". */
  scope: optional(text),
  /** False if agents load the skill only when the user names it. */
  enabled: or(flag, true),
  description: optional(text),
  interface: optional(
    record({ displayName: optional(text), shortDescription: optional(text), iconSmallUrl: optional(text) }),
  ),
})
export type SkillCatalogEntry = ShapeValue<typeof skillShape>
/** Response of `provider.listSkillsCatalog`. */
export const skillsCatalogShape = record({ skills: list(skillShape) })

/** Response of `provider.readSkill`. */
export const skillFileShape = record({ contents: or(fileTextShape, '') })
