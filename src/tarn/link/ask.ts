// What the computer answers comes in here, and nowhere else: every question names the shape of its answer.
import type { Stop } from '../clock'
import { asItCame, list, read, type Shape } from '../shapes/shapes'
import type { ActionEnd, DesktopLink, RequestOptions } from './desktopLink'
import { deliveryAfter, isLate, senseless, unreachable } from './failures'
import type { Making, Reading, Replacing, Setting } from './requestKinds'

export interface AskOptions extends RequestOptions {
  /** 30000 when left out. */
  timeoutMs?: number
}

/**
 * How things stand, for a request whose answer was lost: as that answer would say it, or null when it isn't as wished.
 */
export type Look<Answer> = (options: AskOptions) => Promise<Answer | null>

export interface MakeOptions<Answer> extends AskOptions {
  /** Gives what was made after that moment of the computer's clock. */
  look?(since: number, options: AskOptions): Promise<Answer | null>
  /** When the same was asked for first, if nobody knows what became of it. */
  askedAt?: number
}

/** Reads how things stand just before something goes, and fails with `ChangedSince` where the user saw them otherwise. */
export type ExpectSeen = (options: JustBefore) => Promise<void>
export type JustBefore = Required<Pick<AskOptions, 'leavesWithinMs'>>

/** Whether it worked is all that there is to know. */
export type Done = Record<never, never>
/** For an answer that nobody reads. */
export const done: Shape<Done> = () => ({})
/** What a look gives where nobody reads the answer. */
export const doneIf = (isSo: boolean): Done | null => (isSo ? {} : null)

/** The link as those know it who are lent it: nothing comes over it unchecked. */
export interface CheckedLink {
  /** The answer has the shape; it fails when nothing of it can be used. */
  ask<Answer>(tag: Reading, payload: object, shape: Shape<Answer>, options?: AskOptions): Promise<Answer>
  /**
   * For what is new. When the answer is lost, it is asked for again, and fails with `Unconfirmed` only when the computer
   * stays away. Where the payload has no id under which it can't be there twice, `look` tells first whether it is there.
   */
  make<Answer>(
    tag: Making,
    payload: object,
    shape: Shape<Answer>,
    options?: MakeOptions<Answer>,
  ): Promise<Answer>
  /**
   * For what is to be otherwise from now on. It leaves at once or fails, and is never sent again: after a lost answer
   * `look` finds out whether it was done. Null for whoever looks himself.
   */
  set<Answer>(
    tag: Setting,
    payload: object,
    shape: Shape<Answer>,
    look: Look<Answer> | null,
    options?: AskOptions,
  ): Promise<Answer>
  /**
   * The same for what deletes something or takes its place. `expectSeen` is null only where the phone has just made it, or
   * the request says itself what was seen and the computer compares.
   */
  replace<Answer>(
    tag: Replacing,
    payload: object,
    shape: Shape<Answer>,
    look: Look<Answer> | null,
    expectSeen: ExpectSeen | null,
    options?: AskOptions,
  ): Promise<Answer>
  /** `after` is as in `DesktopLink.stream`. */
  follow<Item>(
    tag: Reading,
    payload: object,
    shape: Shape<Item>,
    onItems: (items: readonly Item[]) => void,
    onRestart?: () => void,
  ): Stop
  /** A long action that reports as it goes. It is sent at most once. */
  follow<Item>(
    tag: Setting,
    payload: object,
    shape: Shape<Item>,
    onItems: (items: readonly Item[]) => void,
    end: ActionEnd,
  ): Stop
}

const MOST_TRIES = 3
/** So long a slow connection may take to bring all that was said, and so long it may be away. */
const [LONGEST_MS, AWAY_MS] = [300_000, 30_000]

/**
 * Fails when the answer as a whole can't be used: taken for an empty one, it would clear what screens show. What is
 * odd inside of it is left out. When the link breaks under a question, it is asked again over the next one.
 */
export async function ask<Answer>(
  link: Pick<DesktopLink, 'request'>,
  tag: Reading,
  payload: object,
  shape: Shape<Answer>,
  options?: AskOptions,
): Promise<Answer> {
  for (let tries = 1; ; tries++) {
    try {
      return await answerTo(link, tag, payload, shape, options)
    } catch (failure) {
      if (tries === MOST_TRIES || deliveryAfter(failure) !== 'unsure' || isLate(failure)) throw failure
    }
  }
}

/**
 * Resolves once all is here that the computer has said until now: it comes before any answer. What is still missing then is
 * not on its way, and has to be asked for.
 */
export async function hearAll(link: Pick<DesktopLink, 'request'>, timeoutMs = LONGEST_MS): Promise<void> {
  const limits = { timeoutMs, leavesWithinMs: Math.min(timeoutMs, AWAY_MS) }
  await ask(link, 'server.getEnvironment', {}, done, limits).catch(failure => {
    if (deliveryAfter(failure) !== 'refused') throw unreachable()
  })
}

/** The same for a change. Whoever sends one minds by its kind what may be done when the answer is lost. */
export async function answerTo<Answer>(
  link: Pick<DesktopLink, 'request'>,
  tag: Reading | Making | Setting | Replacing,
  payload: object,
  shape: Shape<Answer>,
  { timeoutMs, ...options }: AskOptions = {},
): Promise<Answer> {
  const answer = read(shape, await link.request(tag, asItCame(payload), timeoutMs, options), tag)
  if (answer === null) throw senseless()
  return answer
}

/** Follows a stream of the computer. Items that can't be used are left out. `after` is as in `DesktopLink.stream`. */
export function follow<Item>(
  link: Pick<DesktopLink, 'stream'>,
  tag: Reading | Setting,
  payload: object,
  shape: Shape<Item>,
  onItems: (items: readonly Item[]) => void,
  after?: (() => void) | ActionEnd,
): Stop {
  const batch = list(shape)
  const take = (values: readonly unknown[]) => onItems(read(batch, values, tag) ?? [])
  return typeof after === 'object'
    ? link.stream(tag, payload, take, after)
    : link.stream(tag, payload, take, after)
}
