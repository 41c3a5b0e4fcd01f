// Reads the API of native Expo modules from their Kotlin or Swift sources, so that the app finds exactly the functions
// that it would find on a phone.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import {
  indexAfterClosingBracket,
  type NativeModuleTypesByName,
  parseNativeModuleTypes,
} from './nativeModuleTypes.ts'

/**
 * Turns native source text into a description of each module: its functions, values, events,
 * props, classes and views. It works with patterns and bracket matching instead of a real parser.
 * `readModuleDefinitions` first strips comments from all files and gathers their types and string
 * constants, because a definition may refer to a name from another file. Then it looks in each
 * text for the two styles of module, a `definition()` block and an annotated class. `parseMembers`
 * handles the blocks and calls itself for nested classes and views.
 */
export interface ExpoFunctionDefinition {
  isAsync: boolean
  isStatic: boolean
  /** Parameters as written in the source, for example "key: String?". */
  takes: string[]
}

export interface ExpoModuleMembers {
  /**
   * Stays unset if the source states no name, and the caller then falls back on the name of a
   * class.
   */
  name?: string
  functions: Record<string, ExpoFunctionDefinition>
  /** Names of properties and constants. */
  values: string[]
  events: string[]
  props: string[]
  classes: Record<string, ExpoModuleMembers>
  views: Record<string, ExpoModuleMembers>
}

export interface ExpoModuleDefinition extends ExpoModuleMembers {
  /**
   * The modules of one `readModuleDefinitions` call share this one object, so changing it for one
   * changes it for all.
   */
  types: NativeModuleTypesByName
}

/**
 * The last group captures the opening bracket, which tells `parseMembers` whether arguments or a
 * code block come first. Type parameters between the keyword and the bracket are skipped.
 */
const DEFINITION_KEYWORDS =
  /\b(AsyncFunction|AsyncFunctionWithoutArgs|Function|FunctionWithoutArgs|StaticAsyncFunction|StaticFunction|Property|Constant|Constants|Events|Class|View|ExpoUIView|Prop|Name|ViewName)(?:<[^>(]*>)?\s*(\(|\{)/g

/**
 * A function and not a constant, because the parsers fill the object that they get.
 */
const emptyMembers = (): ExpoModuleMembers => ({
  functions: {},
  values: [],
  events: [],
  props: [],
  classes: {},
  views: {},
})

function findSourceFiles(folder: string, ending: string): string[] {
  // Callers may list folders that a package doesn't have.
  if (!existsSync(folder)) return []
  return readdirSync(folder, { withFileTypes: true }).flatMap(entry => {
    const file = path.join(folder, entry.name)
    if (entry.isDirectory())
      return /tests?$|node_modules/i.test(entry.name) ? [] : findSourceFiles(file, ending)
    return file.endsWith(ending) ? [file] : []
  })
}

/**
 * Strings are matched as well and put back unchanged, so that `//` inside a string isn't taken for
 * a comment. Triple quotes are tried first, as they would otherwise look like an empty string
 * followed by an open one.
 */
const removeComments = (text: string) =>
  text.replace(/"""[\s\S]*?"""|"(?:\\.|[^"\\\n])*"|\/\*[\s\S]*?\*\/|\/\/.*/g, match =>
    match.startsWith('/') ? '' : match,
  )

/** Splits a list at its commas, except for those inside brackets. */
const splitAtCommas = (list: string): string[] => {
  let depth = 0
  const marked = Array.from(list, letter => {
    if ('<(['.includes(letter)) depth++
    if ('>)]'.includes(letter)) depth--
    // Commas at the outermost level become line breaks, at which the list is then split: "a:
    // Map<String, Int>, b: Int" gives two parts. Line breaks already in the list split it too, and
    // the empty parts that this leaves are filtered out.
    return letter === ',' && depth === 0 ? '\n' : letter
  })
  return marked
    .join('')
    .split('\n')
    .map(each => each.trim())
    .filter(Boolean)
}

/** Parameters of the code block that implements a native function. */
function parametersOf(block: string): string[] {
  // Kotlin lists the parameters before an arrow, as in `{ key: String ->`.
  const kotlin = block.match(/^\s*((?:@?\w+\s*:\s*[^-{]*?))->/)
  // Swift puts them in parentheses before `in`, as in `{ (key: String) in`, possibly after a
  // capture list.
  const swift = block.match(
    /^\s*(?:\[[^\]]*\]\s*)?\(([^)]*)\)\s*(?:async\s*)?(?:throws\s*)?(?:->\s*[^\n]*?)?\bin\b/,
  )
  // A promise is supplied by the native side and not by the app, so "key: String, promise:
  // Promise" leaves just "key: String".
  return splitAtCommas(kotlin?.[1] ?? swift?.[1] ?? '').filter(each => !/:\s*Promise$/.test(each))
}

function parseMembers(text: string, resolveNames: (argumentText: string) => string[]): ExpoModuleMembers {
  const result = emptyMembers()
  // The position of a global pattern is kept in the pattern itself. Each level of the recursion
  // needs its own copy, or parsing a nested class would move the position of the outer loop.
  const keywordPattern = new RegExp(DEFINITION_KEYWORDS)
  for (let match = keywordPattern.exec(text); match; match = keywordPattern.exec(text)) {
    const [, keyword, opening] = match as unknown as [string, string, string]
    const at = match.index + match[0].length - 1
    // If the keyword is followed directly by a code block, `end` stays at the brace, and the
    // search for a block after the arguments finds it there.
    const end = opening === '(' ? indexAfterClosingBracket(text, at) : at
    const argumentText = opening === '(' ? text.slice(at + 1, end - 1) : ''
    // In Swift, the code block may be the last argument inside the parentheses.
    const blockInArguments = /^[^{]*,\s*\{/.test(argumentText) ? at + 1 + argumentText.indexOf('{') : -1
    const blockAfterArguments = text.slice(end).match(/^\s*(?:Coroutine|SuspendBody)?\s*\{/)
    const start =
      blockInArguments >= 0
        ? blockInArguments
        : blockAfterArguments
          ? end + blockAfterArguments[0].length - 1
          : -1
    // The content without its outer braces, or an empty string for a member without a block.
    const block = start < 0 ? '' : text.slice(start + 1, indexAfterClosingBracket(text, start) - 1)
    const name = resolveNames(argumentText.split(',')[0]!)[0] ?? ''
    // `Class("File", FileSystemFile.self)` is called "File", and `Class(FileSystemFile::class)` is
    // called "FileSystemFile".
    const typeName =
      argumentText.match(/"([^"]+)"/)?.[1] ??
      argumentText.match(/(\w+)\s*(?:::class|\.self)/)?.[1] ??
      argumentText
    const isNested = keyword === 'Class' || keyword === 'View' || keyword === 'ExpoUIView'

    if (keyword.includes('Function'))
      result.functions[name] = {
        isAsync: keyword.includes('Async'),
        isStatic: keyword.startsWith('Static'),
        takes: parametersOf(block),
      }
    else if (keyword === 'Property' || keyword === 'Constant') result.values.push(name)
    else if (keyword === 'Constants')
      for (const [, key] of `${argumentText} ${block}`.matchAll(/"(\w+)"\s*(?:to|:)/g))
        result.values.push(key!)
    else if (keyword === 'Events') result.events.push(...resolveNames(argumentText))
    else if (keyword === 'Prop') result.props.push(name)
    else if (keyword === 'Name' || keyword === 'ViewName') result.name ??= name
    else if (isNested && typeName) {
      // A view can state its name inside its own block, so the block is parsed before the key is
      // chosen.
      const members = parseMembers(block, resolveNames)
      if (keyword === 'Class') result.classes[typeName] = members
      else result.views[members.name ?? typeName] = members
    }
    // Continues after the nested block. Otherwise its members would be found again and added to
    // the outer module too.
    if (isNested && start >= 0) keywordPattern.lastIndex = indexAfterClosingBracket(text, start)
  }
  return result
}

/** Reads a module in the newer style: a class whose members are exported with the `@JS` annotation. */
function parseAnnotatedMembers(text: string): ExpoModuleMembers {
  const members = emptyMembers()
  const annotatedMember =
    /@JS(?:\([^)]*\))?\s+((?:@?\w+\s+)*?)(fun|func|val|var|let)\s+(\w+)(?:\s*\(([^)]*)\)([^{=\n]*))?/g
  for (const [, modifiers, kind, name, parameterText = '', afterParameters = ''] of text.matchAll(
    annotatedMember,
  )) {
    if (/val|var|let/.test(kind!)) members.values.push(name!)
    else
      members.functions[name!] = {
        isAsync: /suspend/.test(modifiers!) || /\basync\b/.test(afterParameters),
        isStatic: false,
        takes: splitAtCommas(parameterText),
      }
  }
  return members
}

/** Reads all modules in the source folders of one package. The result is keyed by module name. */
export function readModuleDefinitions(
  folders: string[],
  ending: '.kt' | '.swift',
): Record<string, ExpoModuleDefinition> {
  // Comments go first, so a definition that is commented out isn't found by the later searches.
  const texts = folders
    .flatMap(folder => findSourceFiles(folder, ending))
    .map(file => removeComments(readFileSync(file, 'utf8')))
  const types = parseNativeModuleTypes(texts)
  // The name of a function or event can be a constant instead of a string. A constant contains one string or a list of
  // strings.
  const constants = new Map(
    texts.flatMap(text =>
      Array.from(
        text.matchAll(
          /(?:val|let)\s+(\w+)(?:\s*:\s*String)?\s*=\s*(?:(?:arrayOf\(|\[)\s*)?((?:"[^"]*",?\s*)+)/g,
        ),
        ([, name, values]): [string, string[]] => [
          name!,
          Array.from(values!.matchAll(/"([^"]*)"/g), ([, value]) => value!),
        ],
      ),
    ),
  )
  // Quoted text stands for itself. An identifier is looked up by its last part, so `Names.CHANGE`
  // finds the constant `CHANGE`, and it is returned as written if there is no such constant. A
  // list constant yields several names, which is why the result is an array.
  const resolveNames = (argumentText: string) =>
    Array.from(argumentText.matchAll(/"([^"]*)"|([A-Za-z_][\w.]*)/g), ([, text, name]) =>
      text === undefined ? (constants.get(name!.split('.').pop()!) ?? [name!]) : [text],
    ).flat()
  const modules: Record<string, ExpoModuleDefinition> = {}
  for (const text of texts) {
    for (const { 0: head, index } of text.matchAll(/definition\(\)\s*(?:=|->)\s*ModuleDefinition\s*\{/g)) {
      const start = index + head.length - 1
      const members = parseMembers(text.slice(start, indexAfterClosingBracket(text, start)), resolveNames)
      // The closest class declared before the definition is taken as the one that contains it.
      const className = [...text.slice(0, index).matchAll(/\bclass (\w+)/g)].at(-1)?.[1]
      modules[members.name ?? className!] = { ...members, types }
    }
    for (const { 0: head, 1: name, index } of text.matchAll(/@ExpoModule\("(\w+)"\)[^{]*\{/g)) {
      const start = index + head.length - 1
      modules[name!] = {
        ...parseAnnotatedMembers(text.slice(start, indexAfterClosingBracket(text, start))),
        types,
      }
    }
  }
  return modules
}
