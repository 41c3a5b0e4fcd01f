// Chooses the icons of files and folders.
import type { DiagramConfig, IconResolver } from '../../contract/options.ts'
import { readConfigSection, readConfigValue } from '../../reading/config.ts'
import type { TreeViewNode } from './treeViewModel.ts'

/**
 * Decides which icon an entry of the tree gets, and supplies built-in shapes for icons that the
 * caller can't resolve. The settings are read from the configuration once, then `treeViewIcon`
 * turns a node into an id of the form "pack:name". When the row is written, the fallback resolver
 * turns such an id into SVG.
 */
const BUILT_IN_PACK = 'vurezad-treeview'

const BUILT_IN_ICONS = new Map([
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
  const section = readConfigSection(config, 'treeView')
  const pack = readConfigValue(section, 'defaultIconPack')
  return {
    showIcons: Boolean(readConfigValue(section, 'showIcons')),
    defaultIconPack: typeof pack === 'string' ? pack : '',
    filenameIcons: readConfigSection(section, 'filenameIcons'),
    extensionIcons: readConfigSection(section, 'extensionIcons'),
  }
}

/** Returns the icon with its pack, such as "vurezad-treeview:folder", or undefined for no icon. */
export function treeViewIcon(node: TreeViewNode, settings: IconSettings): string | undefined {
  const { nodeType } = node
  // An annotation wins even if `showIcons` is off. Without both, the result is "none", whereas an
  // empty string asks for the built-in icon of the node type.
  const icon = node.icon ?? (settings.showIcons ? findConfiguredIcon(node, settings) : 'none')
  if (icon === 'none') return undefined
  if (!icon) return `${BUILT_IN_PACK}:${builtInIconName(nodeType)}`
  if (icon.includes(':')) return icon
  // The names "folder" and "file" stay in the built-in pack even if a default pack is set: with
  // the pack "p", "disk" becomes "p:disk", but "folder" doesn't change packs.
  const pack = BUILT_IN_ICONS.has(icon) ? BUILT_IN_PACK : settings.defaultIconPack || BUILT_IN_PACK
  return `${pack}:${icon}`
}

const builtInIconName = (nodeType: TreeViewNode['nodeType']) => (nodeType === 'directory' ? 'folder' : 'file')

/** Returns an empty string if no icon is configured for this name. */
function findConfiguredIcon(
  { name, nodeType }: TreeViewNode,
  { filenameIcons, extensionIcons }: IconSettings,
) {
  if (nodeType === 'directory') return ''
  const dot = name.lastIndexOf('.')
  // A dot at the start doesn't begin an extension, so ".gitignore" has none, while "A.MD" has
  // ".md".
  const extension = dot > 0 ? name.slice(dot).toLowerCase() : ''
  // The full name comes first, then the extension with its dot, then without it.
  const candidates = [
    readConfigValue(filenameIcons, name),
    extension && readConfigValue(extensionIcons, extension),
    extension && readConfigValue(extensionIcons, extension.slice(1)),
  ]
  return candidates.find((icon): icon is string => typeof icon === 'string' && icon !== '') ?? ''
}

/** Returns a resolver that draws a folder or file for each icon that the caller doesn't provide. */
export function withBuiltInIconFallback(
  icons: IconResolver | undefined,
  { nodeType }: TreeViewNode,
): IconResolver {
  return id => {
    const provided = icons?.(id)
    if (provided) return provided
    // An id such as "p:disk" that wasn't provided ends up with the folder or file shape, depending
    // on the node.
    const [pack, name = ''] = id.split(':')
    const iconPath =
      (pack === BUILT_IN_PACK && BUILT_IN_ICONS.get(name)) || BUILT_IN_ICONS.get(builtInIconName(nodeType))
    return `<path d="${iconPath}" stroke="var(--_m)" stroke-width="1.5"/>`
  }
}
