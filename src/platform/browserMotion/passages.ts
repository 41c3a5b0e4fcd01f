// How views enter and leave. The browser moves them by itself, so a busy page doesn't hold them up.
import type { EasingFunction } from './easing'
import { isReduced, type ReduceMotion } from './reducedMotion'

export class Passage {
  private readonly frames: Keyframe[]
  private readonly timing: KeyframeAnimationOptions
  private readonly wish: ReduceMotion | undefined

  constructor(frames: Keyframe[], timing: KeyframeAnimationOptions = {}, wish?: ReduceMotion) {
    this.frames = frames
    this.timing = timing
    this.wish = wish
  }

  duration(duration: number) {
    return this.with({ duration })
  }

  delay(delay: number) {
    return this.with({ delay })
  }

  easing(curve: EasingFunction) {
    return this.with({ easing: curve.css ?? 'linear' })
  }

  reduceMotion(wish: ReduceMotion) {
    return new Passage(this.frames, this.timing, wish)
  }

  private with(timing: KeyframeAnimationOptions) {
    return new Passage(this.frames, { ...this.timing, ...timing }, this.wish)
  }

  /** React takes the view away at once. A still picture of it leaves in its place. */
  leave(view: HTMLElement): void {
    const { parentElement: parent } = view
    if (!parent || isReduced(this.wish)) return
    const place = view.getBoundingClientRect()
    const picture = view.cloneNode(true) as HTMLElement
    picture.inert = true
    Object.assign(picture.style, { position: 'absolute', margin: 0, width: `${place.width}px` })
    parent.append(picture)
    // What stood around the view has moved together by then.
    queueMicrotask(() => {
      const { left, top } = picture.getBoundingClientRect()
      picture.style.translate = `${place.left - left}px ${place.top - top}px`
    })
    const leaving = this.play(picture)
    if (leaving) leaving.onfinish = () => picture.remove()
    else picture.remove()
  }

  play(view: HTMLElement): Animation | undefined {
    if (isReduced(this.wish)) return
    const playing = view.animate?.(this.frames, { duration: 300, fill: 'backwards', ...this.timing })
    // Left to itself it begins when the browser has painted everything: a slow one would show nothing meanwhile.
    if (playing) playing.startTime = document.timeline.currentTime
    return playing
  }
}

export const FadeIn = new Passage([{ opacity: 0 }, {}])
export const FadeOut = new Passage([{}, { opacity: 0 }], { fill: 'forwards' })
export const FadeInDown = new Passage([{ opacity: 0, transform: 'translateY(25px)' }, {}])
export const SlideInDown = new Passage([{ transform: 'translateY(100vh)' }, {}])
