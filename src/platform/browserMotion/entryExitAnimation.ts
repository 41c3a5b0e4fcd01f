// How views enter and leave. The browser moves them by itself, so a busy page doesn't hold them up.
import type { EasingFunction } from './easing'
import { isMotionReduced, type ReduceMotion } from './reducedMotion'

export class EntryExitAnimation {
  private readonly frames: Keyframe[]
  private readonly timing: KeyframeAnimationOptions
  private readonly motionPreference: ReduceMotion | undefined

  constructor(frames: Keyframe[], timing: KeyframeAnimationOptions = {}, motionPreference?: ReduceMotion) {
    this.frames = frames
    this.timing = timing
    this.motionPreference = motionPreference
  }

  duration(duration: number) {
    return this.copyWithTiming({ duration })
  }

  delay(delay: number) {
    return this.copyWithTiming({ delay })
  }

  easing(curve: EasingFunction) {
    return this.copyWithTiming({ easing: curve.css ?? 'linear' })
  }

  reduceMotion(preference: ReduceMotion) {
    return new EntryExitAnimation(this.frames, this.timing, preference)
  }

  private copyWithTiming(timing: KeyframeAnimationOptions) {
    return new EntryExitAnimation(this.frames, { ...this.timing, ...timing }, this.motionPreference)
  }

  /** React takes the view away at once. A still picture of it leaves in its place. */
  playExit(view: HTMLElement): void {
    const { parentElement: parent } = view
    if (!parent || isMotionReduced(this.motionPreference)) return
    const viewRect = view.getBoundingClientRect()
    const copy = view.cloneNode(true) as HTMLElement
    copy.inert = true
    Object.assign(copy.style, { position: 'absolute', margin: 0, width: `${viewRect.width}px` })
    parent.append(copy)
    // What stood around the view has moved together by then.
    queueMicrotask(() => {
      const { left, top } = copy.getBoundingClientRect()
      copy.style.translate = `${viewRect.left - left}px ${viewRect.top - top}px`
    })
    const exit = this.play(copy)
    if (exit) exit.onfinish = () => copy.remove()
    else copy.remove()
  }

  play(view: HTMLElement): Animation | undefined {
    if (isMotionReduced(this.motionPreference)) return
    const animation = view.animate?.(this.frames, { duration: 300, fill: 'backwards', ...this.timing })
    // Left to itself it begins when the browser has painted everything: a slow one would show nothing meanwhile.
    if (animation) animation.startTime = document.timeline.currentTime
    return animation
  }
}

export const FadeIn = new EntryExitAnimation([{ opacity: 0 }, {}])
export const FadeOut = new EntryExitAnimation([{}, { opacity: 0 }], { fill: 'forwards' })
export const FadeInDown = new EntryExitAnimation([{ opacity: 0, transform: 'translateY(25px)' }, {}])
export const SlideInDown = new EntryExitAnimation([{ transform: 'translateY(100vh)' }, {}])
