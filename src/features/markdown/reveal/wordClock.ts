// When each word of a shown text appeared, and how opaque it is since then.

export class WordClock {
  /** One time for each word, never decreasing. Minus infinity: shown at once. */
  readonly born: number[] = []
  private opened = false

  /** Takes note of how many words there are now. Answers whether some of them begin to fade in. */
  stamp(wordCount: number, now: number, enabled: boolean, instant = false): boolean {
    if (wordCount < this.born.length) this.born.length = wordCount
    const birth = !instant && (this.opened || enabled) ? now : Number.NEGATIVE_INFINITY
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

  /** The first word still fading, or the number of words when none does. */
  firstFading(now: number, fadeMs: number): number {
    let word = this.born.length
    while (word > 0 && now - this.born[word - 1]! < fadeMs) word--
    return word
  }
}

/** The timing curve with the control points (0.33, 0.53) and (0.67, 1). */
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
