// Reads office files. An office file is a zip archive of XML files ("parts") that refer to each other.
import path from 'node:path'
import { parseXml, type XmlElement } from './xml.ts'
import type { ReadZipEntry } from './zip.ts'

export function readOfficeXmlPart(readEntry: ReadZipEntry, partName: string): XmlElement | null {
  const bytes = readEntry(partName)
  return bytes && parseXml(bytes.toString('utf8'))
}

export interface OfficePartRelationship {
  id: string
  type: string
  part: string
}

/** Returns the other parts that this part refers to, with their full names in the archive. */
export function readOfficePartRelationships(archive: ReadZipEntry, part: string): OfficePartRelationship[] {
  const folder = path.posix.dirname(part)
  const relationships = readOfficeXmlPart(archive, `${folder}/_rels/${path.posix.basename(part)}.rels`)
  return (relationships?.findChildByPath('Relationships')?.childrenNamed('Relationship') ?? []).map(
    ({ attributes }) => ({
      id: attributes.Id ?? '',
      type: attributes.Type?.split('/').at(-1) ?? '',
      part: path.posix.resolve('/', folder, attributes.Target ?? '').slice(1),
    }),
  )
}
