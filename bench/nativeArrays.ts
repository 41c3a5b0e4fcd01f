// Restores the engine's own array methods. core-js replaces them with slow versions, because the engine doesn't support
// `Symbol.species`. The app never uses that, and phones run the engine's methods.
declare const nativeArrayMethods: Partial<typeof Array.prototype>

Object.assign(Array.prototype, nativeArrayMethods)
