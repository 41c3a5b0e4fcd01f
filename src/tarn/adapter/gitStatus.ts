// Status of a git repository, as the computer returns it. All requests for a status use this shape.
import { flag, id, list, nullable, number, or, record, type ShapeValue, text } from '../shapes/shapes'

const file = record({ path: id, insertions: or(number, 0), deletions: or(number, 0) })

export const gitStatusShape = record({
  /** Null or absent if no branch is checked out. */
  branch: nullable(text),
  workingTree: or(record({ files: or(list(file), []) }), { files: [] }),
  hasUpstream: or(flag, false),
  aheadCount: or(number, 0),
  behindCount: or(number, 0),
  pr: nullable(record({ number, url: or(text, ''), state: or(text, 'open') })),
})
export type GitStatus = ShapeValue<typeof gitStatusShape>
