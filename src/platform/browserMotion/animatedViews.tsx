// Views that accept animated styles. With other styles, they behave like plain views.
import { type ComponentType, type Ref, useImperativeHandle, useLayoutEffect, useMemo, useRef } from 'react'
import { ScrollView, Text, View } from 'react-native'
import { type AnimatedStyleUpdater, updaterByInitialStyle } from './animatedStyle'
import type { EntryExitAnimation } from './entryExitAnimation'
import { toCssKeyframes } from './keyframes'

interface PlainProps {
  // In a browser, the ref contains the view's DOM element.
  ref?: Ref<HTMLElement>
  style?: unknown
}

interface AnimatedProps extends PlainProps {
  entering?: EntryExitAnimation
  exiting?: EntryExitAnimation
}

const PlainView = View as unknown as ComponentType<PlainProps>
const PlainText = Text as unknown as ComponentType<PlainProps>

function AnimatedView({ entering, exiting, ...props }: AnimatedProps) {
  const attachedProps = useAttachedStyles(props)
  if (entering || exiting) return <EntryExitView {...props} entering={entering} exiting={exiting} />
  return <PlainView {...props} {...attachedProps} />
}

function AnimatedText(props: PlainProps) {
  return <PlainText {...props} {...useAttachedStyles(props)} />
}

function useAttachedStyles({ style, ref }: PlainProps): PlainProps {
  // Keep the same `ref` function. With a new one, React would detach and reattach the view.
  return useMemo(() => attachStyles(style, ref), [style, ref])
}

function EntryExitView({ entering, exiting, ref, ...props }: AnimatedProps) {
  const viewRef = useRef<HTMLElement>(null)
  useImperativeHandle<HTMLElement | null, HTMLElement | null>(ref, () => viewRef.current)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the animations only run when the view is mounted and unmounted
  useLayoutEffect(() => {
    const view = viewRef.current
    if (!view) return
    entering?.play(view)
    return () => exiting?.playExit(view)
  }, [])
  return <AnimatedView {...props} ref={viewRef} />
}

type StyleAttachment = Pick<AnimatedStyleUpdater, 'attach' | 'detach'>

/** Removes a finished fade-in from its view. Otherwise, browsers repeat it each time the page is shown again. */
const finishedAnimationRemover: StyleAttachment = {
  attach: view => view.addEventListener('animationend', removeFinishedAnimation),
  detach: view => view.removeEventListener('animationend', removeFinishedAnimation),
}

function removeFinishedAnimation({ target, currentTarget }: Event): void {
  if (target === currentTarget) (target as HTMLElement).style.animationName = 'none'
}

/** Finds the animated styles among a view's styles, and makes them update its element. */
function attachStyles(style: unknown, ref: Ref<HTMLElement> | undefined): PlainProps {
  const updaters: StyleAttachment[] = []
  const parts = [style].flat(Number.POSITIVE_INFINITY).map(part => {
    if (typeof part !== 'object' || part === null) return part
    const updater = updaterByInitialStyle.get(part)
    if (updater) updaters.push(updater)
    if (!('animationName' in part)) return part
    if (!('animationIterationCount' in part)) updaters.push(finishedAnimationRemover)
    return toCssKeyframes(part)
  })
  return { style: parts, ref: updaters.length > 0 ? createStyleRef(updaters, ref) : ref }
}

function createStyleRef(
  updaters: readonly StyleAttachment[],
  ref: Ref<HTMLElement> | undefined,
): Ref<HTMLElement> {
  let attachedView: HTMLElement | null = null
  return view => {
    for (const updater of updaters) {
      if (attachedView) updater.detach(attachedView)
      if (view) updater.attach(view)
    }
    attachedView = view
    if (typeof ref === 'function') ref(view)
    else if (ref) ref.current = view
  }
}

export const Animated = {
  View: AnimatedView,
  Text: AnimatedText,
  /** The plain scroll view, because the app only animates the content of scroll views. */
  ScrollView,
}
