// Tests regular expressions from untrusted authors in bounded time.
//
// An engine that backtracks can take hours for a short pattern. This module follows all alternatives of a pattern at
// once, character by character. A test therefore takes at most as many steps as the text has characters, times the
// number of parts in the pattern. The built-in RegExp still defines what a pattern means: it checks the syntax, and
// matches single characters.

const MAX_PATTERN_LENGTH = 256
const MAX_TEXT_LENGTH = 8192
/**
 * Maximum number of parts in a pattern. Repeats with a count are written out first, so "a{9}" has nine parts. The
 * longest patterns without such repeats have about this many.
 */
const MAX_PARTS = 260
const MAX_CACHED_PATTERNS = 500

const NESTED_REPEAT = /[+*|]|\{\d+,\d*\}/
const QUANTIFIER = /^(?:[+*?]|\{\d+,\d*\})/

interface SafePattern {
  test(text: string): boolean
}

const cachedPatterns = new Map<string, SafePattern | null>()

/**
 * Compiles a pattern for case-insensitive matching. Returns null if the pattern is invalid, too long or unsupported, or
 * has nested repeats.
 */
export function compileSafePattern(untrustedRegex: string): SafePattern | null {
  if (!untrustedRegex || untrustedRegex.length > MAX_PATTERN_LENGTH) return null
  const cached = cachedPatterns.get(untrustedRegex)
  if (cached !== undefined) return cached
  if (cachedPatterns.size > MAX_CACHED_PATTERNS) cachedPatterns.clear()
  const compiled = hasNestedRepeats(untrustedRegex) ? null : compile(untrustedRegex)
  cachedPatterns.set(untrustedRegex, compiled)
  return compiled
}

/**
 * Whether a repeated group contains another repeat or an alternative, at any depth. An exact count such as "{9}"
 * doesn't count as a repeat.
 */
function hasNestedRepeats(pattern: string): boolean {
  const groupStarts: number[] = []
  for (let at = 0; at < pattern.length; at++) {
    if (pattern[at] === '\\') at++
    else if (pattern[at] === '(') groupStarts.push(at + 1)
    else if (pattern[at] === ')') {
      const start = groupStarts.pop()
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
    const { tree, characters: characterTests, assertions } = new PatternParser(pattern).parse()
    const program = compileProgram(tree, false)
    for (const assertion of assertions)
      if (assertion.inside) assertion.program = compileProgram(assertion.inside, !assertion.isLookbehind)
    return {
      test(text) {
        const subject = new EncodedText(text.slice(0, MAX_TEXT_LENGTH), characterTests)
        const assertionResults: Uint8Array[] = []
        // Evaluate inner assertions first, because outer ones depend on their results.
        for (const assertion of assertions)
          assertionResults.push(findAssertionPositions(assertion, subject, assertionResults))
        return runProgram(program, subject, assertionResults, false)
      },
    }
  } catch {
    return null
  }
}

/** `character` and `assertion` are indexes in the lists that `PatternParser.parse` returns. */
type PatternNode =
  | { character: number }
  | { assertion: number }
  | { sequence: PatternNode[] }
  | { either: PatternNode[] }
  | { repeated: PatternNode; min: number; max: number }

/**
 * An assertion, which matches a position instead of a character: the start or end of the text, a word boundary, a
 * lookahead or a lookbehind.
 */
interface Assertion {
  kind: '^' | '$' | 'b' | 'look'
  isNegated: boolean
  isLookbehind?: boolean
  inside?: PatternNode
  program?: Program
}

/** Parses a pattern that the built-in RegExp has already accepted. */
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
    const [quantifier, sign, minText, comma, maxText] = this.match(/([*+?])|\{(\d+)(,?)(\d*)\}/y) ?? []
    if (quantifier === undefined) return repeated
    this.consume('?')
    if (sign) return { repeated, min: sign === '+' ? 1 : 0, max: sign === '?' ? 1 : Number.POSITIVE_INFINITY }
    const min = Number(minText)
    return { repeated, min, max: maxText ? Number(maxText) : comma ? Number.POSITIVE_INFINITY : min }
  }

  private parseAtom(): PatternNode {
    const [anchor] = this.match(/\^|\$|\\b/iy) ?? []
    if (anchor) {
      const kind = anchor === '^' || anchor === '$' ? anchor : 'b'
      return this.addAssertion({ kind, isNegated: anchor === '\\B' })
    }
    const [lookaround, behind, not] = this.match(/\(\?(<?)([=!])/y) ?? []
    if (lookaround) {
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
    // Reject references to earlier groups, because they can't be tested in bounded time. Flags for a part of the
    // pattern aren't supported, either.
    if (!character) throw new Error('Not to be followed')
    const testIndex = this.characters.get(character[0]) ?? this.characters.size
    this.characters.set(character[0], testIndex)
    return { character: testIndex }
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

  private match(regExp: RegExp): RegExpExecArray | null {
    regExp.lastIndex = this.at
    const match = regExp.exec(this.pattern)
    if (match) this.at = regExp.lastIndex
    return match
  }
}

type CharacterTest = (character: string) => boolean

function createCharacterTest(source: string): CharacterTest {
  // Chinese and Japanese characters have no upper case, so compare them directly. A regular expression would take much
  // longer.
  if (/^[\u2e80-\ua63f]$/.test(source)) return character => character === source
  const expression = new RegExp(`^${source}$`, 'iu')
  return character => expression.test(character)
}

const CHARACTER = 0
const ASSERTION = 1
const SPLIT = 2
const MATCH = 3

/**
 * A compiled pattern. `steps` contains the kind of each step, `first` and `second` its arguments. For a character or an
 * assertion, `first` is the same index as in `PatternNode`. After a split, matching continues with both steps in its
 * arguments, otherwise with the next step in the list. A split with two equal arguments is a jump.
 */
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
      for (const item of isBackwards ? part.sequence.toReversed() : part.sequence) write(item)
    else if ('either' in part) {
      const ends: number[] = []
      for (const [index, alternative] of part.either.entries()) {
        const isLast = index === part.either.length - 1
        const split = isLast ? -1 : add(SPLIT, program.steps.length + 1)
        write(alternative)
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

/**
 * A text as a list of character ids: "abca" → [0, 1, 2, 0]. Each distinct character is tested only once against each
 * part of the pattern.
 */
class EncodedText {
  readonly length: number
  /** The id of the character at each position. */
  readonly characterIds: Uint16Array
  /** The result of each test for each distinct character, at the index `characterId * testCount + test`. */
  readonly testResults: Uint8Array
  readonly testCount: number
  private readonly distinctCharacters: string[]
  private readonly tests: readonly CharacterTest[]

  constructor(text: string, tests: readonly CharacterTest[]) {
    const idsByCharacter = new Map<string, number>()
    this.characterIds = new Uint16Array(text.length)
    let length = 0
    for (const character of text) {
      const id = idsByCharacter.get(character) ?? idsByCharacter.size
      if (id === idsByCharacter.size) idsByCharacter.set(character, id)
      this.characterIds[length++] = id
    }
    this.length = length
    this.tests = tests
    this.testCount = tests.length
    this.distinctCharacters = [...idsByCharacter.keys()]
    this.testResults = new Uint8Array(idsByCharacter.size * tests.length)
  }

  testCharacter(at: number, test: number): boolean {
    const isMatch = this.tests[test]!(this.distinctCharacters[this.characterIds[at]!]!)
    this.testResults[this.characterIds[at]! * this.testCount + test] = isMatch ? YES : NO
    return isMatch
  }

  /** For each position in the text, 1 if a word begins or ends there. */
  wordBoundaries(): Uint8Array {
    const isWord = this.distinctCharacters.map(character => /\w/iu.test(character))
    const edges = new Uint8Array(this.length + 1)
    for (let at = 0, wasInWord = false; at <= this.length; at++) {
      const isInWord = at < this.length && isWord[this.characterIds[at]!]!
      if (isInWord !== wasInWord) edges[at] = 1
      wasInWord = isInWord
    }
    return edges
  }
}

/** For each position in the text, 1 if the assertion is true there. */
function findAssertionPositions(
  assertion: Assertion,
  subject: EncodedText,
  assertionResults: readonly Uint8Array[],
): Uint8Array {
  const isTrueAt = assertion.kind === 'b' ? subject.wordBoundaries() : new Uint8Array(subject.length + 1)
  if (assertion.kind === '^') isTrueAt[0] = 1
  else if (assertion.kind === '$') isTrueAt[subject.length] = 1
  // Run a lookahead over the text from the end to the start, so that one pass covers all positions.
  else if (assertion.program)
    runProgram(assertion.program, subject, assertionResults, !assertion.isLookbehind, isTrueAt)
  return assertion.isNegated ? isTrueAt.map(flag => 1 - flag) : isTrueAt
}

/**
 * Runs a pattern over the text in a single pass, and stops at the first match. With `ends`, doesn't stop, but marks
 * every position where a match ends.
 */
function runProgram(
  { steps, first, second }: Program,
  subject: EncodedText,
  assertionResults: readonly Uint8Array[],
  isBackwards: boolean,
  ends?: Uint8Array,
): boolean {
  const { length, testResults, characterIds, testCount } = subject
  const lastVisited = new Int32Array(steps.length).fill(-1)
  const pendingSteps = new Int32Array(steps.length + 1)
  let currentSteps = new Int32Array(steps.length)
  let nextSteps = new Int32Array(steps.length)
  let currentCount = 0
  for (let charactersRead = 0; charactersRead <= length; charactersRead++) {
    const at = isBackwards ? length - charactersRead : charactersRead
    const characterIndex = isBackwards ? at : at - 1
    const testResultsOffset = currentCount ? characterIds[characterIndex]! * testCount : 0
    let nextCount = 0
    // The last round starts a new match at this position, because a match may begin anywhere.
    for (let index = 0; index <= currentCount; index++) {
      let step = 0
      if (index < currentCount) {
        step = currentSteps[index]!
        const test = first[step]!
        const testResult = testResults[testResultsOffset + test]!
        if (testResult === NO || (testResult === UNTESTED && !subject.testCharacter(characterIndex, test)))
          continue
        step++
      }
      for (let pendingCount = 0; pendingCount >= 0; step = pendingSteps[--pendingCount]!) {
        // Follow the steps until one has already been visited at this position. If the match can't continue at a step,
        // `step` stays the same, which also ends the loop.
        while (lastVisited[step] !== charactersRead) {
          lastVisited[step] = charactersRead
          const kind = steps[step]!
          if (kind === CHARACTER) nextSteps[nextCount++] = step
          else if (kind === SPLIT) {
            pendingSteps[pendingCount++] = second[step]!
            step = first[step]!
          } else if (kind === ASSERTION) {
            if (assertionResults[first[step]!]![at]) step++
          } else if (ends) ends[at] = 1
          else return true
        }
      }
    }
    ;[currentSteps, nextSteps] = [nextSteps, currentSteps]
    currentCount = nextCount
  }
  return false
}
