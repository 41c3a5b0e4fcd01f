// What the apps area shows, whatever it is: a hosted app, a connector, a service, a plugin or a skill.

export type AppKind = 'app' | 'connector' | 'service' | 'plugin' | 'skill'

/** "connected", "disabled" and "attention" are added already; "disabled" is turned off, "attention" needs the user. */
export type AppConnectionState =
  'connected' | 'disabled' | 'attention' | 'pending' | 'available' | 'unavailable'

/** "ownApp" asks for the client ID and secret of the user's own OAuth app; "setup" can only be done at the computer. */
export type AppSignInMethod = 'none' | 'browser' | 'fields' | 'ownApp' | 'qr' | 'setup'

export type AppShelfKey =
  | 'life'
  | 'developer'
  | 'productivity'
  | 'communication'
  | 'data'
  | 'research'
  | 'business'
  | 'finance'
  | 'creativity'
  | 'skills'
  | 'other'

export type PluginOrigin = 'official' | 'workspace' | 'personal'

/** How an item is named to the computer that should do something with it. */
export type AppRef =
  | { kind: 'app'; slug: string; connectionId: string | null }
  | {
      kind: 'connector'
      presetId: string | null
      connectorId: string | null
      /** Only of one that was added by its address. */
      custom?: { url: string; name: string }
    }
  | { kind: 'service'; pluginId: string }
  /** The guide and the developer plugin; as items they are plugins. */
  | { kind: 'official'; pluginId: string }
  | {
      kind: 'plugin'
      provider: string
      pluginId: string
      pluginName: string
      marketplacePath: string | null
      marketplaceName: string
    }
  | { kind: 'skill'; provider: string; name: string; path: string }

/** A value that the user enters to connect. */
export interface CredentialField {
  name: string
  label: string
  description?: string
  secret: boolean
  required: boolean
}

export interface AppLink {
  /** "key" leads to where an API key comes from, "appSetup" to where an OAuth app is made. */
  label: 'docs' | 'key' | 'appSetup' | 'website' | 'privacy' | 'terms'
  /** Always a web address. */
  url: string
}

export interface AppItem {
  /** The ids of one kind begin alike: "connector:linear", "service:douyin", "app:gmail", "skill:/path". */
  id: string
  kind: AppKind
  name: string
  /** One line; may be empty. */
  description: string
  /** What its page says of it, where the computer has that in another language only. */
  about?: string
  category: AppShelfKey
  featured: boolean
  /** A picture's address, else a site whose icon stands for the item. */
  icon: { url?: string; host?: string }
  state: AppConnectionState
  /** Absent when the computer names a way that this phone doesn't know. */
  signIn?: AppSignInMethod
  /** Of connectors that ask for values. Those of a hosted app come with its detail. */
  fields?: readonly CredentialField[]
  ref: AppRef
  links: readonly AppLink[]
  /** Who offers it. */
  source?: string
  origin?: PluginOrigin
  marketplaceName?: string
  /** The marketplace's folder on the computer; null when it has none there. */
  marketplacePath?: string | null
  /** Further words that the search finds. */
  keywords?: readonly string[]
  toolsCount?: number
  /** Under which agents see a connector. */
  serverName?: string
  /** Where the server of a connector is that the computer has, without a key that the address may carry. */
  endpoint?: string
  /** The same, of one that was added by its address. */
  address?: string
  /** The skill that a service brings. */
  skillName?: string
  /** What the user needs before it works. */
  requirements?: string
  /** Agents load this skill only when it is named. */
  manualOnly?: true
}

export interface MarketplaceSource {
  name: string
  displayName: string
  path: string | null
  provider: string
  providerLabel: string
  pluginCount: number
  /** Can be neither upgraded nor removed. */
  isBuiltIn: boolean
}

export interface ConnectorTool {
  name: string
  title?: string
  description?: string
}

// ---- What is asked about them

/** The lists that are loaded apart from each other, in the order in which they are shown. */
export const APP_SOURCES = ['connectors', 'skills', 'apps', 'plugins'] as const
export type AppSource = (typeof APP_SOURCES)[number]

/** Something that the user should know about a list. */
export interface AppsNotice {
  source: AppSource
  reason: 'account' | 'signIn' | 'unconfigured' | 'unavailable'
  /** The agent whose plugins could not be listed. */
  provider?: string
  message?: string
}

export interface AppsListing {
  items: AppItem[]
  notices: AppsNotice[]
  /** Only with the plugins. */
  marketplaces?: MarketplaceSource[]
}

/** What an item's page shows beyond the list. Everything may be missing. */
export interface AppDetail {
  about?: string
  /** What agents read. */
  markdown?: string
  fields?: CredentialField[]
  links?: AppLink[]
  tools?: ConnectorTool[]
  /** The computer told only some of the tools. */
  toolsTruncated?: boolean
  /** The computer is too old to list tools. */
  toolsNeedUpdate?: boolean
  /** To be registered in the user's own OAuth app. */
  redirectUrl?: string
  /** False when a sign-in in the browser ends at an address that this phone can't open. */
  signInReachable?: boolean
  /** The names of what a plugin brings. */
  skills?: string[]
  apps?: string[]
  servers?: string[]
  capabilities?: string[]
}

export interface ConnectorSetup {
  redirectUrl: string
  signInReachable: boolean
}

/** A server that the user adds by its address. */
export interface CustomConnectorRequest {
  url: string
  name?: string
  apiKey?: string
  clientId?: string
  clientSecret?: string
}

/** Nothing when it is connected; else where the user signs in. */
export interface ConnectAppResult {
  url?: string
  /** The apps inside a plugin that still need a sign-in. */
  pending?: { name: string; url?: string }[]
}

/** Where the user signs in, or the new item, or neither. */
export interface AddConnectorResult {
  url?: string
  id?: string
  address?: string
}
