// From diagram text to its type's model.
import type { DiagramModel } from '../contract/definition.ts'
import { notYet } from '../contract/notYet.ts'
import type { ParseOptions } from '../contract/options.ts'

export const parse: (text: string, options?: ParseOptions) => DiagramModel = notYet('parse')

/** The type that a text names, or null. Fails on front matter that can't be read. */
export const detectType: (text: string) => string | null = notYet('detectType')

export const supports: (text: string) => boolean = notYet('supports')
