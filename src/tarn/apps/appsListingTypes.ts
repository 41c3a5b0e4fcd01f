// Types of the apps area. A hosted app, a connector, a service, a plugin and a skill are all an `AppItem`.

export type AppKind = 'app' | 'connector' | 'service' | 'plugin' | 'skill'

/**
 * For an item that has been added: "connected", "disabled" (turned off) or "attention" (the user has to do something).
 * "pending" is a hosted app whose sign-in isn't finished. "unavailable" is a plugin that can't be installed.
 */
export type AppItemState = 'connected' | 'disabled' | 'attention' | 'pending' | 'available' | 'unavailable'

/**
 * "ownApp" asks for the client ID and secret of the user's own OAuth app. "setup" means that the user has to set it up
 * on the computer.
 */
export type AppSignInMethod = 'none' | 'browser' | 'fields' | 'ownApp' | 'qr' | 'setup'

/** A section of the apps list, also called a shelf. */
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

/** Identifies an item in requests that act on it, such as connecting it. */
export type AppRef =
  | { kind: 'app'; slug: string; connectionId: string | null }
  | {
      kind: 'connector'
      presetId: string | null
      connectorId: string | null
      /** Only for connectors that were added by URL. */
      custom?: { url: string; name: string }
    }
  | { kind: 'service'; pluginId: string }
  /** One of Tarn's two official plugins, the guide and the developer plugin. Their items have the kind "plugin". */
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
  /** "key" is the page where users get an API key, "appSetup" the page where they create an OAuth app. */
  label: 'docs' | 'key' | 'appSetup' | 'website' | 'privacy' | 'terms'
  /** Always an http or https URL. */
  url: string
}

export interface AppItem {
  /** Starts with the kind of item, for example "connector:linear", "service:douyin", "app:gmail" or "skill:/path". */
  id: string
  kind: AppKind
  name: string
  /** One line; may be empty. */
  description: string
  /** Translated description for the item's page. Replaces the computer's own text, which is in English only. */
  about?: string
  category: AppShelfKey
  featured: boolean
  /** URL of an image, or else the host of a website whose icon is shown. */
  icon: { url?: string; host?: string }
  state: AppItemState
  /** Absent if this version of the app doesn't know the kind of sign-in that the computer requires. */
  signIn?: AppSignInMethod
  /** Values that a connector needs. The fields of a hosted app are part of `AppDetail`. */
  fields?: readonly CredentialField[]
  ref: AppRef
  links: readonly AppLink[]
  /** Label that says where the item comes from, for example "Claude". */
  source?: string
  origin?: PluginOrigin
  marketplaceName?: string
  /** The marketplace's folder on the computer. Null if the marketplace has no folder there. */
  marketplacePath?: string | null
  /** Additional search terms. */
  keywords?: readonly string[]
  toolsCount?: number
  /** The name by which agents know a connector. */
  serverName?: string
  /** Server URL of a connector that is already on the computer. API keys are removed from the URL. */
  endpoint?: string
  /** Same as `endpoint`, but only for connectors that were added by URL. */
  address?: string
  /** Name of the skill that a service installs. */
  skillName?: string
  /** What the user needs before the service works. */
  requirements?: string
  /** True if agents load this skill only when the user names it. */
  manualOnly?: true
}

export interface MarketplaceSource {
  name: string
  displayName: string
  path: string | null
  provider: string
  providerLabel: string
  pluginCount: number
  /** Built-in marketplaces can't be upgraded or removed. */
  isBuiltIn: boolean
}

export interface ConnectorTool {
  name: string
  title?: string
  description?: string
}

// ---- Requests and results

/** The lists of the apps area, in display order. Each list is loaded separately. */
export const APP_SOURCES = ['connectors', 'skills', 'apps', 'plugins'] as const
export type AppSource = (typeof APP_SOURCES)[number]

/** Something that the user should know about a list, such as why it is incomplete. */
export interface AppsNotice {
  source: AppSource
  /** "account": more items are available with a Tarn account. "unconfigured": hosted apps aren't set up. */
  reason: 'account' | 'signIn' | 'unconfigured' | 'unavailable'
  /** Name of the agent whose plugins couldn't be listed. */
  provider?: string
  message?: string
}

export interface AppsListing {
  items: AppItem[]
  notices: AppsNotice[]
  /** Set only in the listing for the source "plugins". */
  marketplaces?: MarketplaceSource[]
}

/** Additional data for the page of an item, which the list doesn't contain. Every field is optional. */
export interface AppDetail {
  about?: string
  /** The instructions for agents, in Markdown. */
  markdown?: string
  fields?: CredentialField[]
  links?: AppLink[]
  tools?: ConnectorTool[]
  /** True if the computer returned only some of the tools. */
  toolsTruncated?: boolean
  /** True if the computer is too old to list tools. */
  toolsNeedUpdate?: boolean
  /** The user has to register this URL in their own OAuth app. */
  redirectUrl?: string
  /** False if the browser sign-in ends at an address that this phone can't open. */
  signInReachable?: boolean
  /** The next four fields list the names of the skills, apps, servers and capabilities that a plugin contains. */
  skills?: string[]
  apps?: string[]
  servers?: string[]
  capabilities?: string[]
}

export interface SignInRedirectInfo {
  redirectUrl: string
  signInReachable: boolean
}

/** A connector that the user adds by URL. */
export interface CustomConnectorRequest {
  url: string
  name?: string
  apiKey?: string
  clientId?: string
  clientSecret?: string
}

/** If `url` is set, the user still has to sign in on that page. Otherwise, the item is connected. */
export interface ConnectAppResult {
  url?: string
  /** Apps in a plugin that still need a sign-in. */
  pending?: { name: string; url?: string }[]
}

/**
 * Contains either the `url` of the page where the user signs in, or the `id` and `address` of the new item, or nothing.
 */
export interface AddConnectorResult {
  url?: string
  id?: string
  address?: string
}
