// The parts of an office file, and how they name each other.
import path from 'node:path'
import { type Element, readXml } from './xml.ts'
import type { Archive } from './zip.ts'

export function partOf(archive: Archive, name: string): Element | null {
  const bytes = archive(name)
  return bytes && readXml(bytes.toString('utf8'))
}

export interface Relation {
  id: string
  type: string
  part: string
}

/** What a part refers to, with the whole names of those parts. */
export function relationsOf(archive: Archive, part: string): Relation[] {
  const folder = path.posix.dirname(part)
  const listed = partOf(archive, `${folder}/_rels/${path.posix.basename(part)}.rels`)
  return (listed?.first('Relationships')?.all('Relationship') ?? []).map(({ attributes }) => ({
    id: attributes.Id ?? '',
    type: attributes.Type?.split('/').at(-1) ?? '',
    part: path.posix.resolve('/', folder, attributes.Target ?? '').slice(1),
  }))
}
