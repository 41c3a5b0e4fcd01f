// Which addresses from a diagram may reach the drawing.
import { notYet } from '../contract/notYet.ts'
import type { DiagramLink, RenderOptions } from '../contract/options.ts'

/** What a refused address becomes. */
export const BLANK_URL = 'about:blank'

export const sanitizeUrl: (url: string | undefined) => string = notYet('sanitizeUrl')

/** For an address as written in the diagram. */
export const decodeAndSanitizeUrl: (url: string) => string = notYet('decodeAndSanitizeUrl')

/** The address unchanged when these options allow the link. */
export const linkHref: (url: string, options: RenderOptions) => string | undefined = notYet('linkHref')
export const imageHref: (url: string, options: RenderOptions) => string | undefined = notYet('imageHref')

/** Wraps `content` in a link and records it in `links`, or returns it as it is when the link isn't allowed. */
export const wrapLink: (
  content: string,
  url: string,
  id: string,
  links: DiagramLink[],
  options: RenderOptions,
  extraAttrs?: string,
) => string = notYet('wrapLink')

export const relAttribute: (options: RenderOptions) => string = notYet('relAttribute')

/** Whatever opens an internal link has to ask this first. */
export const isAllowedLink: (url: string, options: RenderOptions) => boolean = notYet('isAllowedLink')
