// The types of all methods that screens can call, derived from the methods themselves.

import type { ComputerMethodsByName, MethodHandler } from '../adapter/computerFeatureModule'
import type { CoreMethodHandlers } from '../adapter/coreMethods'
import type { FEATURE_MODULES } from './featureModules'

type FeatureMethods = (typeof FEATURE_MODULES)[number] extends infer Module
  ? Module extends { methods: infer Table extends ComputerMethodsByName }
    ? Table
    : never
  : never

type IntersectionOf<Union> = (Union extends unknown ? (each: Union) => void : never) extends (
  all: infer Whole,
) => void
  ? Whole
  : never

/** A method of a feature module replaces the adapter's own method of the same name. */
export type MethodsByCommandName = [FeatureMethods] extends [never]
  ? CoreMethodHandlers
  : Omit<CoreMethodHandlers, keyof IntersectionOf<FeatureMethods>> & IntersectionOf<FeatureMethods>

export type ComputerCommandName = keyof MethodsByCommandName & string

export type CommandParams<Name extends ComputerCommandName> = MethodsByCommandName[Name] extends MethodHandler
  ? Parameters<MethodsByCommandName[Name]> extends [unknown, infer Params, ...unknown[]]
    ? Params
    : Record<never, never>
  : never

export type CommandResult<Name extends ComputerCommandName> = MethodsByCommandName[Name] extends MethodHandler
  ? Awaited<ReturnType<MethodsByCommandName[Name]>>
  : never

/** Calls a method, for example `command('session.rename', { conversationId, title })`. */
export type RunCommand = <Name extends ComputerCommandName>(
  name: Name,
  params: CommandParams<Name>,
  commandId?: string,
) => Promise<CommandResult<Name>>
