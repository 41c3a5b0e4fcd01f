// What the computer tells of its connectors, hosted apps, plugins and skills.
import { fileTextShape } from '../files/shapes'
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

/** Of `server.listMcpConnectors`, which answers the bare list. */
export const mcpConnectorShape = record({
  connectorId: id,
  presetId: nullable(text),
  name: or(text, ''),
  url: or(text, ''),
  /** "connected", or what is wrong. */
  status: or(text, ''),
  serverName: or(text, ''),
  /** "api-key", or another word. */
  authKind: optional(text),
  usesOwnOAuthApp: or(flag, false),
})
export type McpConnectorRecord = ShapeValue<typeof mcpConnectorShape>

/** Of `server.getMcpConnectorSetup`. */
export const connectorSetupShape = record({ redirectUrl: id })

/** Of `server.listMcpConnectorTools`. */
export const connectorToolsShape = record({
  tools: or(list(record({ name: id, title: optional(text), description: optional(text) })), []),
  truncated: or(flag, false),
})

/** Of `server.connectMcpConnector`: the connector, or the page on which the user signs in to it. */
export const connectConnectorResponseShape = record({
  connector: optional(record({ connectorId: id, presetId: nullable(text), url: or(text, '') })),
  authorizationUrl: optional(text),
})

// ---- Services

/** Of `server.listTarnServicePlugins`. */
export const servicePluginsStateShape = record({
  /** Their ids. */
  installed: textList,
  /** What they put in place. */
  skills: or(list(record({ path: id })), []),
})
export type ServicePluginsState = ShapeValue<typeof servicePluginsStateShape>

/** Of `server.getServicePluginAuthStatus`. */
export const serviceAuthStatusShape = record({
  loggedIn: or(flag, false),
  reauthorizationRequired: or(flag, false),
  /** Shown as it is. */
  expiresAt: optional(text),
})
export type ServicePluginAuthStatus = ShapeValue<typeof serviceAuthStatusShape>

/** Of `server.beginServicePluginQrAuth`. */
export const beginQrSignInResponseShape = record({
  /** "connected" when nothing is left to do. */
  status: or(text, ''),
  qrImageDataUrl: optional(text),
  verificationUrl: optional(text),
  noticeUrl: optional(text),
  retryAfterSeconds: optional(number),
})
export type BeginQrSignInResponse = ShapeValue<typeof beginQrSignInResponseShape>

/** Of `server.pollServicePluginQrAuth`. */
export const qrSignInStatusShape = record({
  /** "connected", "expired" or "failed"; anything else is still waiting. */
  status: or(text, ''),
  message: optional(text),
  retryAfterSeconds: optional(number),
})
export type QrSignInStatus = ShapeValue<typeof qrSignInStatusShape>

// ---- Hosted apps

/** Of `tarnApps.getStatus`: "ready", or why not. */
export const appsStatusShape = record({ availability: or(text, '') })

const toolkit = record({
  slug: id,
  name: id,
  description: or(text, ''),
  categories: textList,
  logoUrl: optional(text),
  signIn: or(text, ''),
  toolsCount: optional(number),
})
export type AppToolkit = ShapeValue<typeof toolkit>
/** Of `tarnApps.listToolkits`. */
export const toolkitsShape = record({ toolkits: list(toolkit) })

const connection = record({
  connectionId: id,
  toolkitSlug: id,
  /** "active", "pending", "inactive" or another word. */
  status: or(text, ''),
  /** Later ones are greater, whichever it is. */
  createdAt: or(either(text, number), ''),
})
export type ToolkitConnection = ShapeValue<typeof connection>
/** Of `tarnApps.listConnections`. */
export const toolkitConnectionsShape = record({ connections: list(connection) })

/** Of `tarnApps.connectFieldsResponseShape`. */
export const connectFieldsResponseShape = record({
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
  /** Where these values are found. */
  helpUrl: optional(text),
})
export type ConnectFieldsResponse = ShapeValue<typeof connectFieldsResponseShape>

/** Of `tarnApps.connect`. */
export const connectAppResponseShape = record({
  signInUrl: optional(text),
  connection: optional(record({ status: or(text, '') })),
})

// ---- Plugins

const pluginInterface = record({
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

const pluginSummary = record({
  id,
  name: id,
  installed: or(flag, false),
  enabled: or(flag, false),
  /** "INSTALLED_BY_DEFAULT", "NOT_AVAILABLE" or another word. */
  installPolicy: optional(text),
  /** "AVAILABLE" or another word. */
  availability: or(text, 'AVAILABLE'),
  keywords: textList,
  interface: optional(pluginInterface),
})
export type PluginSummary = ShapeValue<typeof pluginSummary>

const marketplace = record({
  name: id,
  /** Its folder; null when it is not on the computer. */
  path: nullable(text),
  interface: optional(record({ displayName: optional(text) })),
  plugins: or(list(pluginSummary), []),
})
export type PluginMarketplace = ShapeValue<typeof marketplace>

/** Of `provider.listPlugins`. */
export const pluginListingShape = record({
  marketplaces: or(list(marketplace), []),
  marketplaceLoadErrors: or(list(record({ message: or(text, '') })), []),
  featuredPluginIds: textList,
})
export type PluginListing = ShapeValue<typeof pluginListingShape>

/** Of `provider.readPlugin`. */
export const pluginDetailShape = record({
  plugin: record({
    description: optional(text),
    summary: optional(record({ interface: optional(pluginInterface) })),
    skills: or(list(record({ name: id })), []),
    apps: or(list(record({ name: id })), []),
    /** The names of its MCP servers. */
    mcpServers: textList,
  }),
})

/** Of `provider.installPlugin`. */
export const installPluginResponseShape = record({
  appsNeedingAuth: or(list(record({ name: id, installUrl: optional(text) })), []),
})

/** Of `provider.getComposerCapabilities`. */
export const composerCapabilitiesShape = record({ supportsPluginDiscovery: or(flag, false) })

// ---- Skills

const skill = record({
  name: id,
  path: id,
  /** Whose it is: "tarn", "codex", "system"… */
  scope: optional(text),
  enabled: or(flag, true),
  description: optional(text),
  interface: optional(
    record({ displayName: optional(text), shortDescription: optional(text), iconSmallUrl: optional(text) }),
  ),
})
export type SkillCatalogEntry = ShapeValue<typeof skill>
/** Of `provider.listSkillsCatalog`. */
export const skillsCatalogShape = record({ skills: list(skill) })

/** Of `provider.readSkill`. */
export const skillFileShape = record({ contents: or(fileTextShape, '') })
