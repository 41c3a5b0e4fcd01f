// How an app, connector, plugin or service is named to the computer that should connect it.
export type AppRef =
  | { kind: 'app'; slug: string; connectionId: string | null }
  | { kind: 'connector'; presetId: string | null; connectorId: string | null }
  | { kind: 'official'; pluginId: string }
  | { kind: 'service'; pluginId: string }
  | {
      kind: 'plugin'
      provider: string
      pluginId: string
      pluginName: string
      marketplacePath: string | null
      marketplaceName: string
    }
