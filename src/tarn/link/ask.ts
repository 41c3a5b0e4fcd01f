// What the computer answers comes in here, and nowhere else: every question names the shape of its answer.
import type { Stop } from '../clock'
import { list, read, type Shape } from '../shapes/shapes'
import type { ActionEnd, DesktopLink, RequestOptions } from './desktopLink'
import { senseless } from './failures'

export interface AskOptions extends RequestOptions {
  /** 30000 when left out. */
  timeoutMs?: number
}

export interface DoOptions<Answer> extends AskOptions {
  /** It is sent once: whoever asks looks himself what became of it. */
  once?: boolean
  /** Reads what shows that it was done, for what the computer would do twice. Null when it wasn't. */
  found?: (options: RequestOptions) => Promise<Answer | null>
}

/** Whether it worked is all that there is to know. */
export type Done = Record<never, never>

/** The link as those know it who are lent it: nothing comes over it unchecked. */
export interface CheckedLink {
  /** The answer has the shape; it fails when nothing of it can be used. */
  ask<Answer>(tag: string, payload: object, shape: Shape<Answer>, options?: AskOptions): Promise<Answer>
  /**
   * For what is to be done. When the answer is lost it finds out what became of it, and fails with `Unconfirmed` only
   * when the computer stays away.
   */
  make<Answer>(
    tag: string,
    payload: object,
    shape: Shape<Answer>,
    options?: DoOptions<Answer>,
  ): Promise<Answer>
  /** The same where nobody reads the answer. */
  tell(tag: string, payload: object, options?: DoOptions<Done>): Promise<Done>
  /** `after` is as in `DesktopLink.stream`. */
  follow<Item>(
    tag: string,
    payload: object,
    shape: Shape<Item>,
    onItems: (items: readonly Item[]) => void,
    after?: (() => void) | ActionEnd,
  ): Stop
}

/**
 * Fails when the answer as a whole can't be used: taken for an empty one, it would clear what screens show. What is
 * odd inside of it is left out.
 */
export async function ask<Answer>(
  link: Pick<DesktopLink, 'request'>,
  tag: string,
  payload: object,
  shape: Shape<Answer>,
  { timeoutMs, ...options }: AskOptions = {},
): Promise<Answer> {
  const answer = read(shape, await link.request(tag, payload, timeoutMs, options), tag)
  if (answer === null) throw senseless()
  return answer
}

/** Follows a stream of the computer. Items that can't be used are left out. `after` is as in `DesktopLink.stream`. */
export function follow<Item>(
  link: Pick<DesktopLink, 'stream'>,
  tag: string,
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
