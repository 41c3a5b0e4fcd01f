// The logo of a coding agent, shown next to its name in chips, pickers and chats.
import { cloneElement, isValidElement, memo, type ReactNode, useId } from 'react'
import { parse, SvgAst } from 'react-native-svg'
import {
  TARN_BRAND_CORAL,
  TARN_BRAND_CORAL_FOLD,
  TARN_LOGO_FOLD_PATHS,
  TARN_LOGO_PATH,
  TARN_LOGO_VIEW_BOX,
} from '../theme/logoAndTarnbotFaces'
import { useColors } from '../theme/theme'
import { MONOCHROME_PROVIDERS, PROVIDER_SVGS } from './providerLogos'
import { drawableSvg } from './replaceOklchColors'

export { MONOCHROME_PROVIDERS, PROVIDER_SVGS } from './providerLogos'
export { drawableSvg, oklchToHex } from './replaceOklchColors'

interface ParsedLogo {
  tree: NonNullable<ReturnType<typeof parse>>
  hasIds: boolean
}

const path = (d: string, fill: string) => `<path fill="${fill}" d="${d}"/>`

const TARN_SVG = [
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${TARN_LOGO_VIEW_BOX}" fill="none">`,
  path(TARN_LOGO_PATH, TARN_BRAND_CORAL),
  ...TARN_LOGO_FOLD_PATHS.map(d => path(d, TARN_BRAND_CORAL_FOLD)),
  '</svg>',
].join('')

/** Parsed logos by agent, added when a logo is first rendered. Null for an agent without a logo. */
const logos = new Map<string, ParsedLogo | null>()

function getLogo(harness: string): ParsedLogo | null {
  const cachedLogo = logos.get(harness)
  if (cachedLogo !== undefined) return cachedLogo
  const providerSvg = Object.hasOwn(PROVIDER_SVGS, harness) ? PROVIDER_SVGS[harness] : undefined
  const svg = harness === 'tarn' ? TARN_SVG : providerSvg
  const tree = svg ? parse(drawableSvg(svg)) : null
  const logo = svg && tree ? { tree, hasIds: svg.includes(' id="') } : null
  logos.set(harness, logo)
  return logo
}

const ID_REFERENCE = /^url\(#(.+)\)$/

/**
 * Adds a unique prefix to all ids in a logo, because gradients are looked up by id in the whole page. With equal ids,
 * one logo would use the gradients of another, and lose them when the other is hidden.
 */
function withUniqueIds(node: ReactNode, idPrefix: string): ReactNode {
  if (Array.isArray(node)) return node.map(child => withUniqueIds(child, idPrefix))
  if (!isValidElement<Record<string, unknown>>(node)) return node
  const props: Record<string, unknown> = {}
  for (const [name, value] of Object.entries(node.props)) {
    if (typeof value !== 'string') continue
    const referencedId = ID_REFERENCE.exec(value)?.[1]
    if (name === 'id') props.id = idPrefix + value
    else if (referencedId) props[name] = `url(#${idPrefix}${referencedId})`
  }
  return cloneElement(node, props, withUniqueIds(node.props.children as ReactNode, idPrefix))
}

interface ProviderLogoProps {
  /** Id of the agent, such as "claude". Agents without a logo render nothing. */
  harness: string
  /** Default 16. */
  size?: number
  /** Color of a monochrome logo. Default: the palette's `content`. */
  color?: string
}

export const ProviderLogo = memo(function ProviderLogo({ harness, size = 16, color }: ProviderLogoProps) {
  const { content } = useColors()
  const idPrefix = useId()
  const logo = getLogo(harness)
  if (!logo) return null
  const { tree, hasIds } = logo
  const tint = MONOCHROME_PROVIDERS.has(harness) ? { color: color ?? content } : undefined
  const ast = hasIds
    ? { ...tree, children: withUniqueIds(tree.children, idPrefix) as typeof tree.children }
    : tree
  return <SvgAst ast={ast} override={{ width: size, height: size, ...tint }} />
})
