// The keywords of C4 diagrams and their tokens. Error messages contain the names of the tokens.
import type { AccessibilityTextTokenKind } from '../../reading/textScanning.ts'

const HEADERS = {
  C4Context: 'C4_CONTEXT',
  C4Container: 'C4_CONTAINER',
  C4Component: 'C4_COMPONENT',
  C4Dynamic: 'C4_DYNAMIC',
  C4Deployment: 'C4_DEPLOYMENT',
} as const

/**
 * The word order differs in some pairs: `SystemDb_Ext` becomes `SYSTEM_EXT_DB`, with the storage
 * suffix last. `c4ElementKindByToken` derives the kinds in the model from these values, so a
 * renamed token changes more than error messages.
 */
const ELEMENTS = {
  Person: 'PERSON',
  Person_Ext: 'PERSON_EXT',
  System: 'SYSTEM',
  SystemDb: 'SYSTEM_DB',
  SystemQueue: 'SYSTEM_QUEUE',
  System_Ext: 'SYSTEM_EXT',
  SystemDb_Ext: 'SYSTEM_EXT_DB',
  SystemQueue_Ext: 'SYSTEM_EXT_QUEUE',
  Container: 'CONTAINER',
  ContainerDb: 'CONTAINER_DB',
  ContainerQueue: 'CONTAINER_QUEUE',
  Container_Ext: 'CONTAINER_EXT',
  ContainerDb_Ext: 'CONTAINER_EXT_DB',
  ContainerQueue_Ext: 'CONTAINER_EXT_QUEUE',
  Component: 'COMPONENT',
  ComponentDb: 'COMPONENT_DB',
  ComponentQueue: 'COMPONENT_QUEUE',
  Component_Ext: 'COMPONENT_EXT',
  ComponentDb_Ext: 'COMPONENT_EXT_DB',
  ComponentQueue_Ext: 'COMPONENT_EXT_QUEUE',
} as const

/**
 * `Deployment_Node` and `Node` share one token, so code that only sees tokens can't tell them
 * apart. `Node_L` and `Node_R` keep their own.
 */
const BOUNDARIES = {
  Enterprise_Boundary: 'ENTERPRISE_BOUNDARY',
  System_Boundary: 'SYSTEM_BOUNDARY',
  Boundary: 'BOUNDARY',
  Container_Boundary: 'CONTAINER_BOUNDARY',
  Deployment_Node: 'NODE',
  Node: 'NODE',
  Node_L: 'NODE_L',
  Node_R: 'NODE_R',
} as const

/**
 * The long and short spellings of a direction share a token: `Rel_Up` and `Rel_U` both become
 * `REL_U`.
 */
const RELATIONS = {
  Rel: 'REL',
  BiRel: 'BIREL',
  Rel_Up: 'REL_U',
  Rel_U: 'REL_U',
  Rel_Down: 'REL_D',
  Rel_D: 'REL_D',
  Rel_Left: 'REL_L',
  Rel_L: 'REL_L',
  Rel_Right: 'REL_R',
  Rel_R: 'REL_R',
  Rel_Back: 'REL_B',
  RelIndex: 'REL_INDEX',
} as const

const UPDATES = {
  UpdateElementStyle: 'UPDATE_EL_STYLE',
  UpdateRelStyle: 'UPDATE_REL_STYLE',
  UpdateLayoutConfig: 'UPDATE_LAYOUT_CONFIG',
} as const

/**
 * Yields a union of literal strings only because the tables are declared `as const`. Without that,
 * it would widen to `string` and the token types would stop checking anything.
 */
type ValueOf<Table> = Table[keyof Table]
type HeaderToken = ValueOf<typeof HEADERS>
type ElementToken = ValueOf<typeof ELEMENTS>
export type C4MacroToken =
  ElementToken | ValueOf<typeof BOUNDARIES> | ValueOf<typeof RELATIONS> | ValueOf<typeof UPDATES>

export type C4Token =
  | HeaderToken
  | C4MacroToken
  | AccessibilityTextTokenKind
  | `direction_${'tb' | 'bt' | 'rl' | 'lr'}`
  | 'title'
  | 'accDescription'
  | 'NEWLINE'
  | 'EOF_IN_STRUCT'
  | 'ATTRIBUTE_EMPTY'
  | 'STR'
  | 'STR_KEY'
  | 'STR_VALUE'
  | 'LBRACE'
  | 'RBRACE'
  | 'EOF'
  | '$end'
  | 'INVALID'

/** Keywords that are followed by attributes in parentheses, such as "Person(…)". */
const MACROS = { ...ELEMENTS, ...BOUNDARIES, ...RELATIONS, ...UPDATES }

/** Keywords are case-sensitive. */
export const c4Keywords: ReadonlyMap<string, HeaderToken | C4MacroToken> = new Map(
  Object.entries({ ...HEADERS, ...MACROS }),
)

/**
 * Typed as sets of `string`, so that `has` accepts any `C4Token` in the type guards below.
 */
const headerTokens: ReadonlySet<string> = new Set(Object.values(HEADERS))
const macroTokens: ReadonlySet<string> = new Set(Object.values(MACROS))

export const isC4HeaderToken = (token: C4Token): token is HeaderToken => headerTokens.has(token)
export const isC4MacroToken = (token: C4Token): token is C4MacroToken => macroTokens.has(token)

/** The kind of each element in the model. For instance, the kind of "SYSTEM_EXT_DB" is "external_system_db". */
export const c4ElementKindByToken: ReadonlyMap<string, string> = new Map(
  Object.values(ELEMENTS).map(token => {
    const kind = token.toLowerCase()
    // Moves the `_ext` part to the front, so that the rest stays at the end: "person_ext" becomes
    // "external_person", and "container_ext_queue" becomes "external_container_queue".
    // `c4ShapeForm` relies on this, because it picks the outline by how the kind ends.
    return [token, kind.includes('_ext') ? `external_${kind.replace('_ext', '')}` : kind]
  }),
)
