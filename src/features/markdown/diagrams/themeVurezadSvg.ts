// Gives a drawing the app's colours. It names them as CSS variables, which the phone's SVG view doesn't know: each
// reference becomes the colour that it stands for.
import type { Palette } from '@/ui/theme/theme'
import { withAlpha } from '@/ui/theme/theme'
import { KIVA_COLOR_ROLES } from '../text/markdownConstants'

type Role = (typeof KIVA_COLOR_ROLES)[keyof typeof KIVA_COLOR_ROLES]

/** Surfaces are opaque: on a group that the user filled, a translucent node would hide its own text. */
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
/** Of all texts that name no size of their own, where the diagram changes the usual one. */
const CUSTOM_FONT_SIZE = /;font:(?!16px)([\d.]+)px/
const DECLARATION = /^\s*(--[\w-]+)\s*:\s*(.*?)\s*$/s
/** The fallback may hold one level of parentheses. */
const REFERENCE = /var\(\s*(--[\w-]+)\s*(?:,((?:[^()]|\([^()]*\))*))?\)/

const MAX_REFERENCES = 50
const MAX_DEPTH = 9

export function themeVurezadSvg(svg: string, colors: Palette): string {
  const roles = roleColors(colors)
  const values = new Map<string, string>()
  const [, , style = ''] = ROOT_STYLE.exec(svg) ?? []
  for (const declaration of style.split(';')) {
    const [, name, value] = DECLARATION.exec(declaration) ?? []
    if (name !== undefined && value !== undefined) values.set(name, value)
  }
  for (const [name, role] of Object.entries(KIVA_COLOR_ROLES)) values.set(name, roles[role])
  values.set('--kiva-radius', '4')

  const resolve = createResolver(values)
  const resolvedValues = new Map<string, string>()
  const [, fontSize] = CUSTOM_FONT_SIZE.exec(style) ?? []
  const root = fontSize ? `$1 font-size="${fontSize}"` : '$1'
  return svg.replace(ROOT_STYLE, root).replace(/="([^"]*var\([^"]*)"/g, (_, value: string) => {
    let resolved = resolvedValues.get(value)
    if (resolved === undefined) {
      resolved = resolve(value)
      resolvedValues.set(value, resolved)
    }
    return `="${resolved}"`
  })
}

/** No colour is longer, but values that hold each other many times over are. */
const MAX_VALUE_LENGTH = 1000

/**
 * Replaces the references in a value. A diagram may declare a colour that refers to itself, by any detour: met again
 * while it is being resolved, a name counts as undeclared, and what is resolved is never worked out twice.
 */
function createResolver(values: ReadonlyMap<string, string>) {
  const resolved = new Map<string, string>()
  const inProgress = new Set<string>()

  function colorOf(name: string, fallback: string, depth: number): string {
    const known = resolved.get(name)
    if (known !== undefined) return known
    const declared = inProgress.has(name) ? undefined : values.get(name)
    if (declared === undefined) return expand(fallback, depth)
    inProgress.add(name)
    const color = expand(declared, depth)
    inProgress.delete(name)
    const kept = color.length > MAX_VALUE_LENGTH ? '' : color
    resolved.set(name, kept)
    return kept
  }

  function expand(text: string, depth: number): string {
    if (depth > MAX_DEPTH) return text
    let done = ''
    let rest = text
    for (let count = 0; count < MAX_REFERENCES; count++) {
      const found = REFERENCE.exec(rest)
      if (!found) break
      done += rest.slice(0, found.index) + colorOf(found[1]!, found[2] ?? '', depth + 1)
      rest = rest.slice(found.index + found[0].length)
    }
    return done + rest
  }

  return (text: string) => expand(text, 0)
}
