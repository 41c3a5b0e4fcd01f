// Stores when each word appeared, and computes its current opacity.

export class WordClock {
  /** One timestamp for each word, in ascending order. -Infinity for words that were shown without a fade. */
  readonly born: number[] = []
  private opened = false

  /** Updates the number of words. Returns whether new words begin to fade in. */
  stamp(wordCount: number, newWordsShownAt: number, fadeInitialWords: boolean, skipFade = false): boolean {
    if (wordCount < this.born.length) this.born.length = wordCount
    const birth = !skipFade && (this.opened || fadeInitialWords) ? newWordsShownAt : Number.NEGATIVE_INFINITY
    const fades = wordCount > this.born.length && birth !== Number.NEGATIVE_INFINITY
    while (this.born.length < wordCount) this.born.push(birth)
    this.opened = true
    return fades
  }

  alpha(wordIndex: number, now: number, fadeMs: number): number {
    const birth = this.born[wordIndex]
    if (birth === undefined) return 1
    const progress = (now - birth) / fadeMs
    if (progress >= 1) return 1
    return progress <= 0 ? 0 : fadeEase(progress)
  }

  /** Returns the index of the first word that is still fading, or the number of words if there is none. */
  firstFading(now: number, fadeMs: number): number {
    let word = this.born.length
    while (word > 0 && now - this.born[word - 1]! < fadeMs) word--
    return word
  }
}

/** The CSS easing function `cubic-bezier(0.33, 0.53, 0.67, 1)`. */
export function fadeEase(progress: number): number {
  let low = 0
  let high = 1
  let t = progress
  for (let step = 0; step < 20; step++) {
    const x = bezier(t, 0.33, 0.67)
    if (Math.abs(x - progress) < 0.0001) break
    if (x < progress) low = t
    else high = t
    t = (low + high) / 2
  }
  return bezier(t, 0.53, 1)
}

function bezier(t: number, first: number, second: number): number {
  const rest = 1 - t
  return 3 * rest * rest * t * first + 3 * rest * t * t * second + t * t * t
}
