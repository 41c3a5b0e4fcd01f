// Views that wear moving styles. One that wears none is a plain view.
import { type ComponentType, type Ref, useImperativeHandle, useLayoutEffect, useMemo, useRef } from 'react'
import { ScrollView, Text, View } from 'react-native'
import { keyframesInCss } from './keyframes'
import type { Passage } from './passages'
import { type MovingStyle, movingStyles } from './styles'

interface PlainProps {
  // In a browser it holds the view's element.
  ref?: Ref<HTMLElement>
  style?: unknown
}

interface AnimatedProps extends PlainProps {
  entering?: Passage
  exiting?: Passage
}

const PlainView = View as unknown as ComponentType<PlainProps>
const PlainText = Text as unknown as ComponentType<PlainProps>

function AnimatedView({ entering, exiting, ...props }: AnimatedProps) {
  const worn = useWorn(props)
  if (entering || exiting) return <PassingView {...props} entering={entering} exiting={exiting} />
  return <PlainView {...props} {...worn} />
}

function AnimatedText(props: PlainProps) {
  return <PlainText {...props} {...useWorn(props)} />
}

function useWorn({ style, ref }: PlainProps): PlainProps {
  // React lets go of a view and takes it up again whenever its ref is another function.
  return useMemo(() => dress(style, ref), [style, ref])
}

function PassingView({ entering, exiting, ref, ...props }: AnimatedProps) {
  const own = useRef<HTMLElement>(null)
  useImperativeHandle<HTMLElement | null, HTMLElement | null>(ref, () => own.current)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a view comes and goes once
  useLayoutEffect(() => {
    const view = own.current
    if (!view) return
    entering?.play(view)
    return () => exiting?.leave(view)
  }, [])
  return <AnimatedView {...props} ref={own} />
}

/** Takes a view's styles apart: those that move get to know its element. */
function dress(style: unknown, ref: Ref<HTMLElement> | undefined): PlainProps {
  const moving: MovingStyle[] = []
  const parts = [style].flat(Number.POSITIVE_INFINITY).map(part => {
    if (typeof part !== 'object' || part === null) return part
    const one = movingStyles.get(part)
    if (one) moving.push(one)
    return 'animationName' in part ? keyframesInCss(part) : part
  })
  return { style: parts, ref: moving.length > 0 ? handTo(moving, ref) : ref }
}

function handTo(styles: readonly MovingStyle[], ref: Ref<HTMLElement> | undefined): Ref<HTMLElement> {
  let worn: HTMLElement | null = null
  return view => {
    for (const style of styles) {
      if (worn) style.leaves(worn)
      if (view) style.moves(view)
    }
    worn = view
    if (typeof ref === 'function') ref(view)
    else if (ref) ref.current = view
  }
}

export const Animated = {
  View: AnimatedView,
  Text: AnimatedText,
  /** Only what scrolls in it moves. */
  ScrollView,
}
