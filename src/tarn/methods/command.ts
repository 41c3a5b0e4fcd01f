// The types of every word that screens may say to the computer, taken from the handlers themselves.
import type { CoreAdapterMethods } from '../adapter/coreMethods'
import type { AdapterMethod, AdapterMethods } from '../adapter/featureModule'
import type { FEATURE_MODULES } from './featureModules'

type FeatureMethods = (typeof FEATURE_MODULES)[number] extends infer Module
  ? Module extends { methods: infer Table extends AdapterMethods }
    ? Table
    : never
  : never

type IntersectionOf<Union> = (Union extends unknown ? (each: Union) => void : never) extends (
  all: infer Whole,
) => void
  ? Whole
  : never

/** A feature's word stands in front of the adapter's own of the same name. */
export type ComputerCommandMethods = [FeatureMethods] extends [never]
  ? CoreAdapterMethods
  : Omit<CoreAdapterMethods, keyof IntersectionOf<FeatureMethods>> & IntersectionOf<FeatureMethods>

export type ComputerCommandName = keyof ComputerCommandMethods & string

export type CommandParams<Name extends ComputerCommandName> =
  ComputerCommandMethods[Name] extends AdapterMethod
    ? Parameters<ComputerCommandMethods[Name]> extends [unknown, infer Params, ...unknown[]]
      ? Params
      : Record<never, never>
    : never

export type CommandResult<Name extends ComputerCommandName> =
  ComputerCommandMethods[Name] extends AdapterMethod
    ? Awaited<ReturnType<ComputerCommandMethods[Name]>>
    : never

/** One request of the phone's own vocabulary, as `command('session.rename', { conversationId, title })`. */
export type RunCommand = <Name extends ComputerCommandName>(
  name: Name,
  params: CommandParams<Name>,
  commandId?: string,
) => Promise<CommandResult<Name>>
