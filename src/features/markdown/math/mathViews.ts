// Both ways to draw a formula load as one piece of code: as two, the typesetter they share would be part of
// what every start of the app reads.
export { MathBlock } from './MathBlock'
export { MathInline } from './MathInline'
