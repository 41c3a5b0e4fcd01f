// Compares the arguments that the app passes to a native function with that function's parameters.

import type { JsEngineValue } from '../engine/jsEngine.ts'
import type { NativeModuleTypesByName } from './nativeModuleTypes.ts'
import type { ExpoFunctionDefinition } from './readModuleDefinitions.ts'

/**
 * Options that exist only on the other platform or in browsers. The app passes these on purpose, and phones ignore
 * them.
 */
const IGNORED_OPTIONS = new Set(['SecureStoreOptions.keychainAccessible', 'DocumentPickerOptions.base64'])

/**
 * `checkArguments` strips a trailing `?` before it searches here, so `Int?` is found as `Int`. The
 * first pattern that matches decides.
 */
const PRIMITIVE_TYPES: [native: RegExp, type: string][] = [
  [/^(String|URI|URL|Uri)$/, 'string'],
  [/^(Int|Double|Float|Long|CGFloat)$/, 'number'],
  [/^(Bool|Boolean)$/, 'boolean'],
]

/**
 * Walks down a value along its declared type. `where` grows by one key per level, so a problem
 * deep inside is reported with a path such as `open.options.size`. Problems go to the callback and
 * don't stop the walk unless the callback throws.
 */
function checkValue(
  types: NativeModuleTypesByName,
  typeName: string,
  value: JsEngineValue,
  where: string,
  reportProblem: (what: string) => void,
) {
  const type = types[typeName]
  if (!type || value === undefined || value === null) return
  if ('words' in type) {
    if (!type.words.map(String).includes(String(value)))
      reportProblem(`${where} does not know "${value}", only ${type.words.join(', ')}`)
    return
  }
  // Past this point only objects are compared, key by key.
  if (typeof value !== 'object') return
  const baseType = type.above ? types[type.above] : undefined
  const fields = { ...(baseType && 'fields' in baseType ? baseType.fields : {}), ...type.fields }
  for (const [key, inner] of Object.entries<JsEngineValue>(value)) {
    // The key is joined to the name of the type being checked, so an ignored option is ignored in
    // that type alone.
    if (inner === undefined || IGNORED_OPTIONS.has(`${typeName}.${key}`)) continue
    const field = fields[key]
    if (!field)
      reportProblem(`${where} does not know the option ${key}, only ${Object.keys(fields).join(', ')}`)
    else if (/^\[|^List</.test(field) && Array.isArray(inner))
      for (const item of inner)
        checkValue(types, field.match(/\w+(?=[\]>])/)?.[0] ?? '', item, `${where}.${key}`, reportProblem)
    else checkValue(types, field.replace(/\?$/, ''), inner, `${where}.${key}`, reportProblem)
  }
}

export function checkArguments(
  types: NativeModuleTypesByName,
  name: string,
  { takes: parameters }: ExpoFunctionDefinition,
  args: JsEngineValue[],
  reportProblem: (what: string) => void,
): void {
  // If no parameter is required, `findLastIndex` gives -1 and the count is 0, so a call without
  // arguments passes.
  const requiredCount = parameters.findLastIndex(each => !/\?\s*(=.*)?$|=/.test(each)) + 1
  if (args.length > parameters.length || args.length < requiredCount)
    reportProblem(`${name}(${parameters.join(', ')}) was called with ${args.length} arguments`)
  // Goes through the parameters, not the arguments: surplus arguments are reported by the count
  // above and not looked at again.
  parameters.forEach((parameter, i) => {
    const type = parameter.replace(/^[^:]*:\s*/, '').replace(/\s*=.*$/, '')
    const value = args[i]
    if (value === undefined || value === null) {
      // For `a: Int, b: Int` called with `(null)`, the limit is the smaller of 2 and 1: `a` is
      // reported for its null, while the missing `b` is covered by the count.
      if (i < Math.min(requiredCount, args.length) && !type.endsWith('?'))
        reportProblem(`${name} takes no ${value} for ${parameter}`)
      return
    }
    const nonNullType = type.replace(/\?$/, '')
    const expectedType = PRIMITIVE_TYPES.find(([native]) => native.test(nonNullType))?.[1]
    if (expectedType && typeof value !== expectedType)
      reportProblem(`${name} takes ${parameter}, not a ${typeof value}`)
    checkValue(types, nonNullType, value, name, reportProblem)
  })
}
