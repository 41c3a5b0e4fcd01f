// Returns props that hide a subtree from screen readers and the keyboard while something covers it.

/** By default, a hidden subtree also ignores touches. */
export function hiddenWhen(hidden: boolean, hiddenPointerEvents: 'auto' | 'none' = 'none') {
  return {
    pointerEvents: hidden ? hiddenPointerEvents : 'auto',
    accessibilityElementsHidden: hidden,
    importantForAccessibility: hidden ? 'no-hide-descendants' : 'auto',
    'aria-hidden': hidden,
    inert: hidden,
  } as const
}
