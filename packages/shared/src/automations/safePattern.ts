// Regular expressions that strangers write, tested in bounded time.
//
// An engine that goes back and tries again can take hours for a short pattern. Here all ways through a pattern
// are followed at once, one character after the other, so that a test takes at most as many steps as the text
// has characters times the pattern has parts. The engine's own expressions still decide what a pattern means:
// they check its grammar and match its single characters.

const MAX_PATTERN_LENGTH = 256
const MAX_TEXT_LENGTH = 8192
/** Counted repeats are written out. It is as much as a pattern without them can have. */
const MAX_PARTS = 260
const MAX_CACHED_PATTERNS = 500

const NESTED_REPEAT = /[+*|]|\{\d+,\d*\}/
const QUANTIFIER = /^(?:[+*?]|\{\d+,\d*\})/

interface SafePattern {
  test(text: string): boolean
}

const cachedPatterns = new Map<string, SafePattern | null>()

/** Nothing for a pattern that is invalid, too long, or not safe. Capitals don't matter to it. */
export function compileSafePattern(pattern: string): SafePattern | null {
  if (!pattern || pattern.length > MAX_PATTERN_LENGTH) return null
  const before = cachedPatterns.get(pattern)
  if (before !== undefined) return before
  if (cachedPatterns.size > MAX_CACHED_PATTERNS) cachedPatterns.clear()
  const made = hasNestedRepeats(pattern) ? null : compile(pattern)
  cachedPatterns.set(pattern, made)
  return made
}

/** Whether a repeated group holds, at any depth, something that repeats or alternates itself. */
function hasNestedRepeats(pattern: string): boolean {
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
    const { tree, characters, assertions } = new PatternParser(pattern).parse()
    const program = compileProgram(tree, false)
    for (const assertion of assertions)
      if (assertion.inside) assertion.program = compileProgram(assertion.inside, !assertion.isLookbehind)
    return {
      test(text) {
        const subject = new EncodedText(text.slice(0, MAX_TEXT_LENGTH), characters)
        const assertionResults: Uint8Array[] = []
        // Inner conditions come first: outer ones ask them.
        for (const assertion of assertions)
          assertionResults.push(findAssertionPositions(assertion, subject, assertionResults))
        return runProgram(program, subject, assertionResults, false)
      },
    }
  } catch {
    return null
  }
}

type PatternNode =
  | { character: number }
  | { assertion: number }
  | { sequence: PatternNode[] }
  | { either: PatternNode[] }
  | { repeated: PatternNode; min: number; max: number }

/** A condition on a place in the text: its start, its end, a word's edge, or what stands before or after. */
interface Assertion {
  kind: '^' | '$' | 'b' | 'look'
  isNegated: boolean
  isLookbehind?: boolean
  inside?: PatternNode
  program?: Program
}

/** Reads a pattern whose grammar was checked before. */
class PatternParser {
  private at = 0
  private readonly characters = new Map<string, number>()
  private readonly assertions: Assertion[] = []

  private readonly pattern: string

  constructor(pattern: string) {
    this.pattern = pattern
  }

  parse() {
    const tree = this.parseAlternatives()
    return {
      tree,
      characters: [...this.characters.keys()].map(createCharacterTest),
      assertions: this.assertions,
    }
  }

  private parseAlternatives(): PatternNode {
    const alternatives: PatternNode[] = []
    do alternatives.push(this.parseSequence())
    while (this.consume('|'))
    return alternatives.length === 1 ? alternatives[0]! : { either: alternatives }
  }

  private parseSequence(): PatternNode {
    const sequence: PatternNode[] = []
    while (this.at < this.pattern.length && !/[|)]/.test(this.pattern[this.at]!))
      sequence.push(this.parseQuantifier(this.parseAtom()))
    return { sequence }
  }

  private parseQuantifier(repeated: PatternNode): PatternNode {
    const [whole, sign, least, comma, most] = this.match(/([*+?])|\{(\d+)(,?)(\d*)\}/y) ?? []
    if (whole === undefined) return repeated
    this.consume('?')
    if (sign) return { repeated, min: sign === '+' ? 1 : 0, max: sign === '?' ? 1 : Number.POSITIVE_INFINITY }
    const min = Number(least)
    return { repeated, min, max: most ? Number(most) : comma ? Number.POSITIVE_INFINITY : min }
  }

  private parseAtom(): PatternNode {
    const [anchor] = this.match(/\^|\$|\\b/iy) ?? []
    if (anchor) {
      const kind = anchor === '^' || anchor === '$' ? anchor : 'b'
      return this.addAssertion({ kind, isNegated: anchor === '\\B' })
    }
    const [look, behind, not] = this.match(/\(\?(<?)([=!])/y) ?? []
    if (look) {
      const inside = this.parseAlternatives()
      this.consume(')')
      return this.addAssertion({ kind: 'look', isNegated: not === '!', isLookbehind: behind === '<', inside })
    }
    if (this.match(/\((?:\?:|\?<[^>]*>|(?!\?))/y)) {
      const inside = this.parseAlternatives()
      this.consume(')')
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

  private addAssertion(assertion: Assertion): PatternNode {
    const same = this.assertions.findIndex(
      ({ kind, isNegated }) =>
        kind !== 'look' && kind === assertion.kind && isNegated === assertion.isNegated,
    )
    return { assertion: same < 0 ? this.assertions.push(assertion) - 1 : same }
  }

  private consume(text: string): boolean {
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

function createCharacterTest(source: string): CharacterTest {
  // Signs without capitals equal only themselves; asking an expression would take much longer.
  if (/^[\u2e80-\ua63f]$/.test(source)) return character => character === source
  const expression = new RegExp(`^${source}$`, 'iu')
  return character => expression.test(character)
}

const CHARACTER = 0
const ASSERTION = 1
const SPLIT = 2
const MATCH = 3

/** Steps with up to two arguments each; what isn't a split goes on with the next one. */
interface Program {
  steps: Uint8Array
  first: Uint16Array
  second: Uint16Array
}

function compileProgram(tree: PatternNode, isBackwards: boolean): Program {
  const program = { steps: [] as number[], first: [] as number[], second: [] as number[] }
  let parts = 0
  const add = (step: number, first = 0, second = 0) => {
    program.first.push(first)
    program.second.push(second)
    return program.steps.push(step) - 1
  }
  const write = (part: PatternNode): void => {
    if (++parts > MAX_PARTS) throw new Error('Too long')
    if ('character' in part) add(CHARACTER, part.character)
    else if ('assertion' in part) add(ASSERTION, part.assertion)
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
  add(MATCH)
  return {
    steps: Uint8Array.from(program.steps),
    first: Uint16Array.from(program.first),
    second: Uint16Array.from(program.second),
  }
}

const UNTESTED = 0
const NO = 1
const YES = 2

/** A text as a row of characters, each of which is asked only once whether it is what a pattern wants. */
class EncodedText {
  readonly length: number
  /** The number of each character among the distinct ones. */
  readonly characterIds: Uint16Array
  /** For each distinct character, what each test said of it. */
  readonly testResults: Uint8Array
  readonly testCount: number
  private readonly distinctCharacters: string[]
  private readonly tests: readonly CharacterTest[]

  constructor(text: string, tests: readonly CharacterTest[]) {
    const numbers = new Map<string, number>()
    this.characterIds = new Uint16Array(text.length)
    let length = 0
    for (const character of text) {
      const number = numbers.get(character) ?? numbers.size
      if (number === numbers.size) numbers.set(character, number)
      this.characterIds[length++] = number
    }
    this.length = length
    this.tests = tests
    this.testCount = tests.length
    this.distinctCharacters = [...numbers.keys()]
    this.testResults = new Uint8Array(numbers.size * tests.length)
  }

  testCharacter(at: number, test: number): boolean {
    const is = this.tests[test]!(this.distinctCharacters[this.characterIds[at]!]!)
    this.testResults[this.characterIds[at]! * this.testCount + test] = is ? YES : NO
    return is
  }

  /** For each place of the text, whether a word begins or ends there. */
  wordBoundaries(): Uint8Array {
    const isWord = this.distinctCharacters.map(character => /\w/iu.test(character))
    const edges = new Uint8Array(this.length + 1)
    for (let at = 0, was = false; at <= this.length; at++) {
      const is = at < this.length && isWord[this.characterIds[at]!]!
      if (is !== was) edges[at] = 1
      was = is
    }
    return edges
  }
}

/** Where in the text a condition holds. */
function findAssertionPositions(
  assertion: Assertion,
  subject: EncodedText,
  assertionResults: readonly Uint8Array[],
): Uint8Array {
  const found = assertion.kind === 'b' ? subject.wordBoundaries() : new Uint8Array(subject.length + 1)
  if (assertion.kind === '^') found[0] = 1
  else if (assertion.kind === '$') found[subject.length] = 1
  // What follows a place is read from the end: then each place is known after one walk.
  else if (assertion.program)
    runProgram(assertion.program, subject, assertionResults, !assertion.isLookbehind, found)
  return assertion.isNegated ? found.map(holding => 1 - holding) : found
}

/** Walks through the text once. Ends at the first match unless all places where one ends are asked for. */
function runProgram(
  { steps, first, second }: Program,
  subject: EncodedText,
  assertionResults: readonly Uint8Array[],
  isBackwards: boolean,
  ends?: Uint8Array,
): boolean {
  const { length, testResults, characterIds, testCount } = subject
  const seen = new Int32Array(steps.length).fill(-1)
  const open = new Int32Array(steps.length + 1)
  let waiting = new Int32Array(steps.length)
  let next = new Int32Array(steps.length)
  let count = 0
  for (let walked = 0; walked <= length; walked++) {
    const at = isBackwards ? length - walked : walked
    const character = isBackwards ? at : at - 1
    const base = count ? characterIds[character]! * testCount : 0
    let found = 0
    // The last round is for a match that begins here: it may anywhere.
    for (let index = 0; index <= count; index++) {
      let step = 0
      if (index < count) {
        step = waiting[index]!
        const test = first[step]!
        const answer = testResults[base + test]!
        if (answer === NO || (answer === UNTESTED && !subject.testCharacter(character, test))) continue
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
          } else if (kind === ASSERTION) {
            if (assertionResults[first[step]!]![at]) step++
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
