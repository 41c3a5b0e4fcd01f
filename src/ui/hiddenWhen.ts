// Props that take a subtree away from screen readers and keyboards while something lies over it.

/** Touches stay out too, unless told otherwise. */
export function hiddenWhen(hidden: boolean, hiddenPointerEvents: 'auto' | 'none' = 'none') {
  return {
    pointerEvents: hidden ? hiddenPointerEvents : 'auto',
    accessibilityElementsHidden: hidden,
    importantForAccessibility: hidden ? 'no-hide-descendants' : 'auto',
    'aria-hidden': hidden,
    inert: hidden,
  } as const
}
