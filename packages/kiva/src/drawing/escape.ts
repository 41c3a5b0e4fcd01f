// Text and attribute values of the drawing. Everything that comes from the diagram passes through here.
import { notYet } from '../contract/notYet.ts'

export const escapeXml: (text: string) => string = notYet('escapeXml')

/** For text as written in the diagram: its entity references become characters first. */
export const decodeAndEscape: (text: string) => string = notYet('decodeAndEscape')

/** What to append to a `class` attribute for classes that the user named. */
export const classListSuffix: (classes: string) => string = notYet('classListSuffix')

/** The attributes of a shape, with the corner radius added to their style. */
export const withCornerRadius: (attrs: string) => string = notYet('withCornerRadius')
