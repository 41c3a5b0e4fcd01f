// Regular expressions that strangers write, tested in bounded time.
//
// An engine that goes back and tries again can take hours for a short pattern. Here all ways through a pattern
// are followed at once, one character after the other, so that a test takes at most as many steps as the text
// has characters times the pattern has parts. The engine's own expressions still decide what a pattern means:
// they check its grammar and match its single characters.

const MAX_PATTERN = 256
const MAX_TEXT = 8192
/** Counted repeats are written out. It is as much as a pattern without them can have. */
const MAX_PARTS = 260
const MAX_KNOWN = 500

const NESTED_REPEAT = /[+*|]|\{\d+,\d*\}/
const QUANTIFIER = /^(?:[+*?]|\{\d+,\d*\})/

interface SafePattern {
  test(text: string): boolean
}

const known = new Map<string, SafePattern | null>()

/** Nothing for a pattern that is invalid, too long, or not safe. Capitals don't matter to it. */
export function compileSafePattern(pattern: string): SafePattern | null {
  if (!pattern || pattern.length > MAX_PATTERN) return null
  const before = known.get(pattern)
  if (before !== undefined) return before
  if (known.size > MAX_KNOWN) known.clear()
  const made = repeatsRepeats(pattern) ? null : compile(pattern)
  known.set(pattern, made)
  return made
}

/** Whether a repeated group holds, at any depth, something that repeats or alternates itself. */
function repeatsRepeats(pattern: string): boolean {
  const opened: number[] = []
  for (let at = 0; at < pattern.length; at++) {
    if (pattern[at] === '\\') at++
    else if (pattern[at] === '(') opened.push(at + 1)
    else if (pattern[at] === ')') {
      const start = opened.pop()
      if (
        start !== undefined &&
        QUANTIFIER.test(pattern.slice(at + 1)) &&
        NESTED_REPEAT.test(pattern.slice(start, at))
      )
        return true
    }
  }
  return false
}

function compile(pattern: string): SafePattern | null {
  try {
    new RegExp(pattern, 'iu')
    const { tree, characters, places } = new Reader(pattern).read()
    const program = writeOut(tree, false)
    for (const place of places) if (place.inside) place.program = writeOut(place.inside, !place.isBehind)
    return {
      test(text) {
        const subject = new Subject(text.slice(0, MAX_TEXT), characters)
        const holds: Uint8Array[] = []
        // Inner conditions come first: outer ones ask them.
        for (const place of places) holds.push(placesOf(place, subject, holds))
        return follow(program, subject, holds, false)
      },
    }
  } catch {
    return null
  }
}

type Tree =
  | { character: number }
  | { place: number }
  | { sequence: Tree[] }
  | { either: Tree[] }
  | { repeated: Tree; min: number; max: number }

/** A condition on a place in the text: its start, its end, a word's edge, or what stands before or after. */
interface Place {
  kind: '^' | '$' | 'b' | 'look'
  isNot: boolean
  isBehind?: boolean
  inside?: Tree
  program?: Program
}

/** Reads a pattern whose grammar was checked before. */
class Reader {
  private at = 0
  private readonly characters = new Map<string, number>()
  private readonly places: Place[] = []

  private readonly pattern: string

  constructor(pattern: string) {
    this.pattern = pattern
  }

  read() {
    const tree = this.either()
    return { tree, characters: [...this.characters.keys()].map(characterTest), places: this.places }
  }

  private either(): Tree {
    const ways: Tree[] = []
    do ways.push(this.sequence())
    while (this.take('|'))
    return ways.length === 1 ? ways[0]! : { either: ways }
  }

  private sequence(): Tree {
    const sequence: Tree[] = []
    while (this.at < this.pattern.length && !/[|)]/.test(this.pattern[this.at]!))
      sequence.push(this.repeats(this.part()))
    return { sequence }
  }

  private repeats(repeated: Tree): Tree {
    const [whole, sign, least, comma, most] = this.match(/([*+?])|\{(\d+)(,?)(\d*)\}/y) ?? []
    if (whole === undefined) return repeated
    this.take('?')
    if (sign) return { repeated, min: sign === '+' ? 1 : 0, max: sign === '?' ? 1 : Number.POSITIVE_INFINITY }
    const min = Number(least)
    return { repeated, min, max: most ? Number(most) : comma ? Number.POSITIVE_INFINITY : min }
  }

  private part(): Tree {
    const [place] = this.match(/\^|\$|\\b/iy) ?? []
    if (place) {
      const kind = place === '^' || place === '$' ? place : 'b'
      return this.place({ kind, isNot: place === '\\B' })
    }
    const [look, behind, not] = this.match(/\(\?(<?)([=!])/y) ?? []
    if (look) {
      const inside = this.either()
      this.take(')')
      return this.place({ kind: 'look', isNot: not === '!', isBehind: behind === '<', inside })
    }
    if (this.match(/\((?:\?:|\?<[^>]*>|(?!\?))/y)) {
      const inside = this.either()
      this.take(')')
      return inside
    }
    const character = this.match(
      /\[(?:\\.|[^\]\\])*\]|\\[pPu]\{[^}]*\}|\\u[dD][89abAB]..\\u[dD][c-fC-F]..|\\u.{4}|\\x..|\\c.|\\[^1-9k]|[^\\(]/suy,
    )
    // What refers to an earlier group can't be followed in bounded time; neither are flags for a part read.
    if (!character) throw new Error('Not to be followed')
    const known = this.characters.get(character[0]) ?? this.characters.size
    this.characters.set(character[0], known)
    return { character: known }
  }

  private place(place: Place): Tree {
    const same = this.places.findIndex(
      ({ kind, isNot }) => kind !== 'look' && kind === place.kind && isNot === place.isNot,
    )
    return { place: same < 0 ? this.places.push(place) - 1 : same }
  }

  private take(text: string): boolean {
    if (!this.pattern.startsWith(text, this.at)) return false
    this.at += text.length
    return true
  }

  private match(what: RegExp): RegExpExecArray | null {
    what.lastIndex = this.at
    const found = what.exec(this.pattern)
    if (found) this.at = what.lastIndex
    return found
  }
}

type CharacterTest = (character: string) => boolean

function characterTest(source: string): CharacterTest {
  // Signs without capitals equal only themselves; asking an expression would take much longer.
  if (/^[\u2e80-\ua63f]$/.test(source)) return character => character === source
  const expression = new RegExp(`^${source}$`, 'iu')
  return character => expression.test(character)
}

const CHARACTER = 0
const PLACE = 1
const SPLIT = 2
const FOUND = 3

/** Steps with up to two arguments each; what isn't a split goes on with the next one. */
interface Program {
  steps: Uint8Array
  first: Uint16Array
  second: Uint16Array
}

function writeOut(tree: Tree, isBackwards: boolean): Program {
  const program = { steps: [] as number[], first: [] as number[], second: [] as number[] }
  let parts = 0
  const add = (step: number, first = 0, second = 0) => {
    program.first.push(first)
    program.second.push(second)
    return program.steps.push(step) - 1
  }
  const write = (part: Tree): void => {
    if (++parts > MAX_PARTS) throw new Error('Too long')
    if ('character' in part) add(CHARACTER, part.character)
    else if ('place' in part) add(PLACE, part.place)
    else if ('sequence' in part)
      for (const one of isBackwards ? part.sequence.toReversed() : part.sequence) write(one)
    else if ('either' in part) {
      const ends: number[] = []
      for (const [index, way] of part.either.entries()) {
        const isLast = index === part.either.length - 1
        const split = isLast ? -1 : add(SPLIT, program.steps.length + 1)
        write(way)
        if (isLast) break
        ends.push(add(SPLIT))
        program.second[split] = program.steps.length
      }
      for (const end of ends) program.first[end] = program.second[end] = program.steps.length
    } else {
      for (let n = 0; n < part.min; n++) write(part.repeated)
      if (part.max === Number.POSITIVE_INFINITY) {
        const split = add(SPLIT, program.steps.length + 1)
        write(part.repeated)
        add(SPLIT, split, split)
        program.second[split] = program.steps.length
        return
      }
      const splits: number[] = []
      for (let n = part.min; n < part.max; n++) {
        splits.push(add(SPLIT, program.steps.length + 1))
        write(part.repeated)
      }
      for (const split of splits) program.second[split] = program.steps.length
    }
  }
  write(tree)
  add(FOUND)
  return {
    steps: Uint8Array.from(program.steps),
    first: Uint16Array.from(program.first),
    second: Uint16Array.from(program.second),
  }
}

const UNASKED = 0
const NO = 1
const YES = 2

/** A text as a row of characters, each of which is asked only once whether it is what a pattern wants. */
class Subject {
  readonly length: number
  /** The number of each character among the distinct ones. */
  readonly row: Uint16Array
  /** For each distinct character, what each test said of it. */
  readonly answers: Uint8Array
  readonly width: number
  private readonly distinct: string[]
  private readonly tests: readonly CharacterTest[]

  constructor(text: string, tests: readonly CharacterTest[]) {
    const numbers = new Map<string, number>()
    this.row = new Uint16Array(text.length)
    let length = 0
    for (const character of text) {
      const number = numbers.get(character) ?? numbers.size
      if (number === numbers.size) numbers.set(character, number)
      this.row[length++] = number
    }
    this.length = length
    this.tests = tests
    this.width = tests.length
    this.distinct = [...numbers.keys()]
    this.answers = new Uint8Array(numbers.size * tests.length)
  }

  ask(at: number, test: number): boolean {
    const is = this.tests[test]!(this.distinct[this.row[at]!]!)
    this.answers[this.row[at]! * this.width + test] = is ? YES : NO
    return is
  }

  /** For each place of the text, whether a word begins or ends there. */
  wordEdges(): Uint8Array {
    const isWord = this.distinct.map(character => /\w/iu.test(character))
    const edges = new Uint8Array(this.length + 1)
    for (let at = 0, was = false; at <= this.length; at++) {
      const is = at < this.length && isWord[this.row[at]!]!
      if (is !== was) edges[at] = 1
      was = is
    }
    return edges
  }
}

/** Where in the text a condition holds. */
function placesOf(place: Place, subject: Subject, holds: readonly Uint8Array[]): Uint8Array {
  const found = place.kind === 'b' ? subject.wordEdges() : new Uint8Array(subject.length + 1)
  if (place.kind === '^') found[0] = 1
  else if (place.kind === '$') found[subject.length] = 1
  // What follows a place is read from the end: then each place is known after one walk.
  else if (place.program) follow(place.program, subject, holds, !place.isBehind, found)
  return place.isNot ? found.map(holding => 1 - holding) : found
}

/** Walks through the text once. Ends at the first match unless all places where one ends are asked for. */
function follow(
  { steps, first, second }: Program,
  subject: Subject,
  holds: readonly Uint8Array[],
  isBackwards: boolean,
  ends?: Uint8Array,
): boolean {
  const { length, answers, row, width } = subject
  const seen = new Int32Array(steps.length).fill(-1)
  const open = new Int32Array(steps.length + 1)
  let waiting = new Int32Array(steps.length)
  let next = new Int32Array(steps.length)
  let count = 0
  for (let walked = 0; walked <= length; walked++) {
    const at = isBackwards ? length - walked : walked
    const character = isBackwards ? at : at - 1
    const base = count ? row[character]! * width : 0
    let found = 0
    // The last round is for a match that begins here: it may anywhere.
    for (let index = 0; index <= count; index++) {
      let step = 0
      if (index < count) {
        step = waiting[index]!
        const test = first[step]!
        const answer = answers[base + test]!
        if (answer === NO || (answer === UNASKED && !subject.ask(character, test))) continue
        step++
      }
      for (let opened = 0; opened >= 0; step = open[--opened]!) {
        while (seen[step] !== walked) {
          seen[step] = walked
          const kind = steps[step]!
          if (kind === CHARACTER) next[found++] = step
          else if (kind === SPLIT) {
            open[opened++] = second[step]!
            step = first[step]!
          } else if (kind === PLACE) {
            if (holds[first[step]!]![at]) step++
          } else if (ends) ends[at] = 1
          else return true
        }
      }
    }
    ;[waiting, next] = [next, waiting]
    count = found
  }
  return false
}
