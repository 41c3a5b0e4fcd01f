// Animations for views that enter or leave the page. The browser runs them itself, so they stay smooth on a busy page.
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

  /** Animates a copy of the view, because React removes the view itself immediately. */
  playExit(view: HTMLElement): void {
    const { parentElement: parent } = view
    if (!parent || isMotionReduced(this.motionPreference)) return
    const viewRect = view.getBoundingClientRect()
    const copy = view.cloneNode(true) as HTMLElement
    copy.inert = true
    Object.assign(copy.style, { position: 'absolute', margin: 0, width: `${viewRect.width}px` })
    parent.append(copy)
    // Position the copy after React has removed the view, because the elements around the view move at that time.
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
    // Start the animation now. By default, it would start after the next paint, and the view would be invisible until
    // then.
    if (animation) animation.startTime = document.timeline.currentTime
    return animation
  }
}

export const FadeIn = new EntryExitAnimation([{ opacity: 0 }, {}])
export const FadeOut = new EntryExitAnimation([{}, { opacity: 0 }], { fill: 'forwards' })
export const FadeInDown = new EntryExitAnimation([{ opacity: 0, transform: 'translateY(25px)' }, {}])
export const SlideInDown = new EntryExitAnimation([{ transform: 'translateY(100vh)' }, {}])
