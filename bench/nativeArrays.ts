// core-js replaces these methods with slow ones of its own, for a feature that the phone's engine lacks and the
// app never uses. Phones run the engine's own, and so must a bench.
declare const nativeArrayMethods: Partial<typeof Array.prototype>

Object.assign(Array.prototype, nativeArrayMethods)
