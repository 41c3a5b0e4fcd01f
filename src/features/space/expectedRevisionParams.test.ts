/*
 * Checks which revision a request expects when the item has changed between the user's edit and
 * the request.
 */
import { expect, test } from 'vitest'
import { createExpectedRevisionParams } from './expectedRevisionParams'

const edited = { id: 'page-1', title: 'Knots', pinned: false, revision: 4 }

// 'Ropes' differs from 'Knots', so the old revision 4 is expected, although 6 is known.
test.each([
  ['text', { revision: 6 }, 6],
  ['name', { revision: 6, title: 'Ropes' }, 4],
  ['pin', { revision: 6, pinned: true }, 4],
])(
  'a request expects the latest revision, unless the name or the pin has changed meanwhile (changed: %s)',
  (_, now, expected) => {
    expect(createExpectedRevisionParams(edited, { ...edited, ...now })).toEqual({
      pageId: 'page-1',
      expectedRevision: expected,
    })
  },
)
