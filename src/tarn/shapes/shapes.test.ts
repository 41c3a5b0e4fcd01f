import { expect, expectTypeOf, test } from 'vitest'
import {
  anything,
  entries,
  flag,
  id,
  list,
  nullable,
  number,
  oneOf,
  optional,
  or,
  readValue,
  record,
  type ShapeValue,
  setInvalidDataLogger,
  text,
  variant,
} from './shapes'

const todo = record({
  id,
  title: or(text, ''),
  done: optional(flag),
  due: nullable(text),
  steps: or(list(record({ name: text, minutes: optional(number) })), []),
  kind: optional(oneOf('work', 'home')),
})
type Todo = ShapeValue<typeof todo>

const validTodo: Todo = { id: 'a', title: 'Tea', done: true, due: null, steps: [{ name: 'Boil' }] }

test('a shape also defines the type', () => {
  expectTypeOf<Todo>().toEqualTypeOf<{
    id: string
    title: string
    done?: boolean
    due?: string | null
    steps: { name: string; minutes?: number }[]
    kind?: 'work' | 'home'
  }>()
})

// `Fields` requires a shape even for the optional `watts`. The call with 0 gives `INVALID`, and
// `extract` takes that symbol out of the type before the comparison.
test('a shape for an existing type has to check every field', () => {
  interface Lamp {
    id: string
    watts?: number
  }
  expectTypeOf(record<Lamp>({ id: text, watts: optional(number) })(0))
    .extract<Lamp>()
    .toEqualTypeOf<Lamp>()
  // @ts-expect-error: a field that nobody checks
  record<Lamp>({ id: text })
  // @ts-expect-error: a shape that allows more than the type
  record<Lamp>({ id: text, watts: anything })
})

test('returns a valid value as the same object, including unknown fields', () => {
  const value = { ...validTodo, colour: 'blue' }
  expect(readValue(todo, value, 'test')).toBe(value)
  const lists = [[validTodo], { a: 1 }]
  expect(readValue(list(todo), lists[0], 'test')).toBe(lists[0])
  expect(readValue(entries(number), lists[1], 'test')).toBe(lists[1])
})

test('removes only the invalid parts of a value', () => {
  expect(readValue(todo, { ...validTodo, title: 7, done: 'yes', colour: 'blue' }, 'test')).toEqual({
    ...validTodo,
    title: '',
    done: undefined,
    colour: 'blue',
  })
  const step = validTodo.steps[0]
  const cleaned = readValue(
    todo,
    { ...validTodo, steps: [null, step, { name: null }, { name: 'Pour', minutes: '2' }] },
    'test',
  )
  // The copy has `minutes` set to undefined, which `toEqual` treats like a missing field.
  expect(cleaned?.steps).toEqual([step, { name: 'Pour' }])
  expect(cleaned?.steps[0]).toBe(step)
  expect(readValue(list(todo), [validTodo, { ...validTodo, id: '' }, 'x'], 'test')).toEqual([validTodo])
  expect(readValue(entries(number), { a: 1, b: '2' }, 'test')).toEqual({ a: 1 })
  // `id` has no default, so the 7 makes the whole record unusable.
  expect([null, [], 'x', { ...validTodo, id: 7 }].map(value => readValue(todo, value, 'test'))).toEqual([
    null,
    null,
    null,
    null,
  ])
})

test('leaves out records of an unknown kind', () => {
  const change = variant('kind', { made: record({ kind: text, todo }), gone: record({ kind: text, id }) })
  // `constructor` finds no shape because the kinds are in a Map, where inherited property names
  // don't count. `gone` is known, but its `id` is missing.
  const validRecord = { kind: 'made', todo: validTodo }
  expect(
    readValue(list(change), [validRecord, { kind: 'constructor' }, { kind: 'gone' }, 7], 'test'),
  ).toEqual([validRecord])
})

test('logs each loss once, with its path but without its value', () => {
  const lines: string[] = []
  setInvalidDataLogger(line => lines.push(line))
  // Losses come in the order of the shape's fields, so `due` is logged before `steps` although it
  // is last here.
  const malformedTodo = { ...validTodo, title: 7, steps: [{ name: 'Pour', minutes: 'secret' }, null], due: 9 }
  // `{ id: 'b' }` logs nothing: missing values that are optional or have a default are no loss.
  for (let time = 0; time < 2; time++) readValue(list(todo), [malformedTodo, { id: 'b' }], 'todo.list')
  readValue(todo, 'secret', 'todo.read')
  expect(lines).toEqual([
    'todo.list[].title: unexpected number',
    'todo.list[].due: unexpected number',
    'todo.list[].steps[].minutes: unexpected string',
    'todo.list[].steps[]: unexpected null',
    'todo.read: unexpected string',
  ])
})
