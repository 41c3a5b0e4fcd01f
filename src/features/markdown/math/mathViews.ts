// Both formula components must be loaded as one chunk. With two, the bundler would load their shared typesetter at
// every start of the app.
export { MathBlock } from './MathBlock'
export { MathInline } from './MathInline'
