import { useState } from 'react'

/**
 * What stood there when the user began to decide on it, until `since` is another one. What changes meanwhile is something
 * else to decide on. While that is null, what stands there now counts.
 */
export function useAsShown<Value>(value: Value | null, since: string | null): Value | null {
  const [held, hold] = useState({ value, since })
  const isSame = held.since === since
  if (isSame && since === null) return value
  if (isSame && held.value !== null) return held.value
  if (!isSame || value !== null) hold({ value, since })
  return value
}

/** What `useAsShown` needs where an act, or its refusal, brings news: whoever presses something while that comes in has just seen it. */
export function useNewsSince(
  open: boolean,
  onNews: () => Promise<unknown>,
): { since: string | null; showNews: () => Promise<void> } {
  const [news, setNews] = useState({ coming: 0, come: 0 })
  const showNews = async () => {
    setNews(({ coming, come }) => ({ coming: coming + 1, come }))
    await onNews()
    setNews(({ coming, come }) => ({ coming: coming - 1, come: come + 1 }))
  }
  return { since: news.coming > 0 ? null : `${open} ${news.come}`, showNews }
}
