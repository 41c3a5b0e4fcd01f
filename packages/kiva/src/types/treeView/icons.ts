// Which icon an entry has.
import type { DiagramConfig, IconResolver } from '../../contract/options.ts'
import { configSection, configValue } from '../../reading/config.ts'
import type { TreeViewNode } from './model.ts'

const OWN_PACK = 'vurezad-treeview'

/**
 * Keyed by the two names that `ownIconOf` returns. Both must stay, since `withOwnIcons` falls back
 * on them.
 */
const OWN_ICONS = new Map([
  [
    'folder',
    'M3 6.5A1.5 1.5 0 0 1 4.5 5h4.6l2.4 2.5h8A1.5 1.5 0 0 1 21 9v9a1.5 1.5 0 0 1-1.5 1.5h-15A1.5 1.5 0 0 1 3 18z',
  ],
  [
    'file',
    'M6.5 3h7L19 8.5v11a1.5 1.5 0 0 1-1.5 1.5h-11A1.5 1.5 0 0 1 5 19.5v-15A1.5 1.5 0 0 1 6.5 3zM13.5 3v5.5H19',
  ],
])

interface IconSettings {
  showIcons: boolean
  defaultIconPack: string
  filenameIcons: DiagramConfig
  extensionIcons: DiagramConfig
}

export function treeViewIconSettings(config: DiagramConfig): IconSettings {
  const section = configSection(config, 'treeView')
  const pack = configValue(section, 'defaultIconPack')
  // A pack that isn't a string becomes empty, so that `treeViewIcon` uses `OWN_PACK` instead.
  return {
    showIcons: Boolean(configValue(section, 'showIcons')),
    defaultIconPack: typeof pack === 'string' ? pack : '',
    filenameIcons: configSection(section, 'filenameIcons'),
    extensionIcons: configSection(section, 'extensionIcons'),
  }
}

/** A pack and a name, separated by a colon. */
export function treeViewIcon(node: TreeViewNode, settings: IconSettings): string | undefined {
  const { nodeType } = node
  // An icon set on the entry wins even if `showIcons` is off. `??` keeps an empty string, which
  // then leads to the folder or file icon below.
  const icon = node.icon ?? (settings.showIcons ? iconByName(node, settings) : 'none')
  if (icon === 'none') return undefined
  if (!icon) return `${OWN_PACK}:${ownIconOf(nodeType)}`
  if (icon.includes(':')) return icon
  // `folder` and `file` stay in `OWN_PACK` even if there is a default pack: with the default
  // `abc`, `star` becomes `abc:star`, but `file` doesn't become `abc:file`.
  const pack = OWN_ICONS.has(icon) ? OWN_PACK : settings.defaultIconPack || OWN_PACK
  return `${pack}:${icon}`
}

const ownIconOf = (nodeType: TreeViewNode['nodeType']) => (nodeType === 'directory' ? 'folder' : 'file')

/** Empty when the configuration has none for it. */
function iconByName({ name, nodeType }: TreeViewNode, { filenameIcons, extensionIcons }: IconSettings) {
  if (nodeType === 'directory') return ''
  const dot = name.lastIndexOf('.')
  // `.env` has no extension because its dot is at 0, while `Main.test.TS` gives `.ts`.
  const extension = dot > 0 ? name.slice(dot).toLowerCase() : ''
  // The full name goes before the extension, which is tried with its dot first and then without
  // it.
  const found = [
    configValue(filenameIcons, name),
    extension && configValue(extensionIcons, extension),
    extension && configValue(extensionIcons, extension.slice(1)),
  ]
  return found.find((icon): icon is string => typeof icon === 'string' && icon !== '') ?? ''
}

/** What the caller doesn't know is drawn as a folder or a file. */
export function withOwnIcons(icons: IconResolver | undefined, { nodeType }: TreeViewNode): IconResolver {
  return id => {
    const known = icons?.(id)
    if (known) return known
    const [pack, name = ''] = id.split(':')
    // An unknown name or a foreign pack ends in the folder or file shape, so there is a path for
    // any id.
    const own = (pack === OWN_PACK && OWN_ICONS.get(name)) || OWN_ICONS.get(ownIconOf(nodeType))
    return `<path d="${own}" stroke="var(--_m)" stroke-width="1.5"/>`
  }
}
