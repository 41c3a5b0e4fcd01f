// The types of every word that screens may say to the computer, taken from the handlers themselves.
import type { CoreVocabulary } from '../adapter/coreMethods'
import type { Method, Methods } from '../adapter/featureModule'
import type { FEATURE_MODULES } from './featureModules'

type FeatureMethods = (typeof FEATURE_MODULES)[number] extends infer Module
  ? Module extends { methods: infer Table extends Methods }
    ? Table
    : never
  : never

type All<Union> = (Union extends unknown ? (each: Union) => void : never) extends (all: infer Whole) => void
  ? Whole
  : never

/** A feature's word stands in front of the adapter's own of the same name. */
export type Vocabulary = [FeatureMethods] extends [never]
  ? CoreVocabulary
  : Omit<CoreVocabulary, keyof All<FeatureMethods>> & All<FeatureMethods>

export type CommandName = keyof Vocabulary & string

export type ParamsOf<Name extends CommandName> = Vocabulary[Name] extends Method
  ? Parameters<Vocabulary[Name]> extends [unknown, infer Params, ...unknown[]]
    ? Params
    : Record<never, never>
  : never

export type ReplyOf<Name extends CommandName> = Vocabulary[Name] extends Method
  ? Awaited<ReturnType<Vocabulary[Name]>>
  : never

/** One request of the phone's own vocabulary, as `command('session.rename', { conversationId, title })`. */
export type Command = <Name extends CommandName>(
  name: Name,
  params: ParamsOf<Name>,
  commandId?: string,
) => Promise<ReplyOf<Name>>
