// The model of a venn diagram: sets, their unions, and the notes in them.
import { KivaError } from '../../contract/diagramError.ts'

/** A set, or the common area of several sets. */
export interface VennSubset {
  /** Ids of the sets, sorted. */
  sets: string[]
  size: number
  label?: string
}

/** A note in a set or union. Without a label, its id is shown. */
interface VennText {
  sets: string[]
  id: string
  label?: string
}

interface VennStyle {
  targets: string[]
  styles: Map<string, string>
}

export class VennModel {
  readonly type = 'venn'
  title?: string
  subsets: VennSubset[] = []
  /** Subsets for which the text specifies no size. */
  unsized = new Set<VennSubset>()
  textNodes: VennText[] = []
  styles: VennStyle[] = []
  /** Ids of all sets that have been declared so far. */
  known = new Set<string>()
  /** The ids in the last "set" or "union" statement. Indented notes below that statement belong to them. */
  current?: string[]

  constructor(title?: string) {
    if (title !== undefined) this.title = title
  }

  setDiagramTitle(title: string): void {
    this.title = title
  }

  /**
   * Without `size`, a single set gets the size 10, a union of two sets a quarter of that, and a union of three a ninth.
   */
  addSubsetData(setIds: readonly string[], label: string | undefined, size?: number): void {
    const sets = sortedSetNames(setIds)
    this.current = sets
    if (sets.length === 1) this.known.add(sets[0]!)
    const subset = {
      sets,
      size: size ?? 10 / setIds.length ** 2,
      ...(label && { label: stripQuotes(label) }),
    }
    this.subsets.push(subset)
    if (size === undefined) this.unsized.add(subset)
  }

  addTextData(setIds: readonly string[], noteId: string, noteText: string | undefined): void {
    const text = { sets: sortedSetNames(setIds), id: stripQuotes(noteId) }
    this.textNodes.push({ ...text, ...(noteText && { label: stripQuotes(noteText) }) })
  }

  addStyleData(targetIds: readonly string[], cssDeclarations: readonly (readonly [string, string])[]): void {
    const styles = new Map(cssDeclarations.map(([property, value]) => [property, stripQuotes(value)]))
    this.styles.push({ targets: sortedSetNames(targetIds), styles })
  }

  validateUnionIdentifiers(ids: readonly string[]): void {
    const unknown = ids.map(stripQuotes).filter(id => !this.known.has(id))
    if (unknown.length > 0) throw vennSemanticError(`unknown set identifier: ${unknown.join(', ')}`)
  }
}

export function vennSemanticError(message: string): KivaError {
  return new KivaError(message, 'semantic', { type: 'venn' })
}

export function stripQuotes(text: string): string {
  const trimmed = text.trim()
  return trimmed.length >= 2 && trimmed.startsWith('"') && trimmed.endsWith('"')
    ? trimmed.slice(1, -1)
    : trimmed
}

function sortedSetNames(ids: readonly string[]): string[] {
  return ids.map(stripQuotes).sort()
}

/** Returns a key for the common area of these sets. It is unique for any characters in their names. */
export function setKey(idsOfOverlappingSets: readonly string[]): string {
  return idsOfOverlappingSets.length === 1 ? idsOfOverlappingSets[0]! : JSON.stringify(idsOfOverlappingSets)
}
