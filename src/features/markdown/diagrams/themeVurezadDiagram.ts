// Applies the app's colors to a diagram. CSS variables are replaced by their values, because the phone's SVG component
// doesn't support them.
import type { Palette } from '@/ui/theme/theme'
import { withAlpha } from '@/ui/theme/theme'
import { KIVA_COLOR_ROLES } from '../text/markdownConstants'

type Role = (typeof KIVA_COLOR_ROLES)[keyof typeof KIVA_COLOR_ROLES]

/**
 * Returns the theme's color for each role. Surfaces must be opaque. Otherwise, the text of a node could be unreadable
 * on a colored group.
 */
function roleColors(colors: Palette): Record<Role, string> {
  return {
    background: colors.paper,
    foreground: colors.ink,
    muted: colors.muted,
    surface: colors.surface,
    surfaceAlt: colors.surfaceRaised,
    border: withAlpha(colors.ink, 0.28),
    accent: colors.accent,
    critical: colors.danger,
  }
}

const ROOT_STYLE = /^(<svg\b[^>]*?)\s+style="([^"]*)"/
/** The diagram's default font size, if it isn't the usual 16 pixels. */
const CUSTOM_FONT_SIZE = /;font:(?!16px)([\d.]+)px/
const DECLARATION = /^\s*(--[\w-]+)\s*:\s*(.*?)\s*$/s
/**
 * Matches a reference to a CSS variable, as in `var(--line, rgb(0, 0, 0))`. The fallback value may contain one level of
 * parentheses.
 */
const REFERENCE = /var\(\s*(--[\w-]+)\s*(?:,((?:[^()]|\([^()]*\))*))?\)/

/** Limits for references in one value, and for variables that refer to other variables. */
const MAX_REFERENCES = 50
const MAX_DEPTH = 9

export function themeVurezadSvg(diagramSvg: string, colors: Palette): string {
  const roles = roleColors(colors)
  const values = new Map<string, string>()
  const [, , style = ''] = ROOT_STYLE.exec(diagramSvg) ?? []
  for (const declaration of style.split(';')) {
    const [, name, value] = DECLARATION.exec(declaration) ?? []
    if (name !== undefined && value !== undefined) values.set(name, value)
  }
  for (const [name, role] of Object.entries(KIVA_COLOR_ROLES)) values.set(name, roles[role])
  values.set('--kiva-radius', '4')

  const resolve = createResolver(values)
  const resolvedValues = new Map<string, string>()
  const [, fontSize] = CUSTOM_FONT_SIZE.exec(style) ?? []
  const rootReplacement = fontSize ? `$1 font-size="${fontSize}"` : '$1'
  return diagramSvg
    .replace(ROOT_STYLE, rootReplacement)
    .replace(/="([^"]*var\([^"]*)"/g, (_, value: string) => {
      let resolved = resolvedValues.get(value)
      if (resolved === undefined) {
        resolved = resolve(value)
        resolvedValues.set(value, resolved)
      }
      return `="${resolved}"`
    })
}

/**
 * Maximum length of a resolved value. Values that refer to each other many times could become extremely long, but no
 * color is.
 */
const MAX_VALUE_LENGTH = 1000

/**
 * Returns a function that replaces the references to CSS variables in a value: `"var(--line)"` → `"#888"`. If a
 * variable refers to itself, the inner reference counts as undeclared.
 */
function createResolver(values: ReadonlyMap<string, string>) {
  const resolved = new Map<string, string>()
  const inProgress = new Set<string>()

  function resolveVariable(name: string, fallback: string, depth: number): string {
    const cached = resolved.get(name)
    if (cached !== undefined) return cached
    const declared = inProgress.has(name) ? undefined : values.get(name)
    if (declared === undefined) return expand(fallback, depth)
    inProgress.add(name)
    const color = expand(declared, depth)
    inProgress.delete(name)
    const result = color.length > MAX_VALUE_LENGTH ? '' : color
    resolved.set(name, result)
    return result
  }

  function expand(text: string, depth: number): string {
    if (depth > MAX_DEPTH) return text
    let done = ''
    let rest = text
    for (let count = 0; count < MAX_REFERENCES; count++) {
      const match = REFERENCE.exec(rest)
      if (!match) break
      done += rest.slice(0, match.index) + resolveVariable(match[1]!, match[2] ?? '', depth + 1)
      rest = rest.slice(match.index + match[0].length)
    }
    return done + rest
  }

  return (text: string) => expand(text, 0)
}
