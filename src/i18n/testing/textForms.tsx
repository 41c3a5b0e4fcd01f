// Test data with all ways in which code can pass a text to the translation. Texts that must be found start with "+".
import { type TextKey, t, tMaybe, useT } from '..'

type Kind = 'file' | 'folder'
/**
 * `id` is a plain string, so `- an id` must not be found, unlike the texts in `label` and `hint`.
 */
interface Row {
  id: string
  label: TextKey
  hint?: TextKey
}

const LABELS: Record<Kind, TextKey> = { file: '+ A file', folder: '+ A folder' }
/**
 * Without `TextKey`, `as const` keeps the words in the type, where they are found once `t`
 * receives the title.
 */
const SPELLED_OUT = { file: { title: '+ Open file' }, folder: { title: '+ Open folder' } } as const
const IN_A_MAP = new Map<string, TextKey>([
  ['file', '+ In a map'],
  ['folder', '+ Second in a map'],
])
const PAIRS: readonly (readonly [one: TextKey, many: TextKey])[] = [
  ['+ One thing', '+ {n} things|+ {n} of them'],
]
const ROWS: Row[] = [{ id: '- an id', label: '+ A row', hint: `+ Its hint` }]
const BY_NAME = { file: '+ By any name' } as const
const LISTED = ['+ First of a list', '+ Second of a list'] as const
const LATE = '+ Named before use'

/**
 * Contains itself, so a walk through its type only ends if it remembers which types it has seen.
 */
interface Branch {
  label: TextKey
  branches: Branch[]
}
interface DataBranch {
  label: string
  branches: DataBranch[]
}

/**
 * The words are found at this assignment, by comparing each field of BY_NAME with the record's
 * `TextKey`.
 */
const names: Readonly<Record<string, TextKey>> = BY_NAME
const list: readonly TextKey[] = LISTED
const warn = (text: TextKey) => t(text)
/**
 * TypeScript keeps the union of both literals as the inferred return type. A single literal would
 * be widened to `string`, and its words lost.
 */
const failure = (broken: boolean) => (broken ? '+ Broken' : '+ Fine')
const Label = ({ text, kind }: { text: TextKey; kind?: string }) => useT()(text) + kind

export function findableForms(kind: Kind, count: number, row: Row, data: string) {
  const short = count > 3 ? row.label : '+ Chosen early'
  return [
    t('+ Plain'),
    t(count === 1 ? '+ Chosen one' : '+ Chosen many', { n: count }),
    t(row.hint ?? '+ Instead of nothing'),
    t(LABELS[kind]),
    t(SPELLED_OUT[kind].title),
    t(IN_A_MAP.get(kind) ?? ROWS[0]!.label),
    t(PAIRS[0]![count === 1 ? 0 : 1]),
    t(names[kind] ?? list[0]!),
    t(LATE),
    t(short),
    t(failure(count > 1)),
    warn('+ Through a helper'),
    tMaybe(data),
    tMaybe('+ Perhaps'),
    new Error('+ Thrown' satisfies TextKey),
    <Label key="- key" kind="- kind" text="+ A prop" />,
  ]
}

/**
 * No type contains the words here, so the code itself is reported as unknown: for data, a
 * template, an object without `as const`, inferred element types, and a string label inside a
 * tree.
 */
export const unfindableForms: unknown[] = [
  (data: string) => t(data),
  (name: string) => t(`Hello ${name}`),
  (kind: Kind) => t({ file: 'Widened', folder: 'Also' }[kind]),
  (): ReadonlyMap<string, TextKey> => new Map([['file', 'Forgotten by the type of the map']]),
  (tree: DataBranch): Branch => tree,
  (ids: string[]): Row[] => ids.map(id => ({ id, label: 'Forgotten by the type of map' })),
]
