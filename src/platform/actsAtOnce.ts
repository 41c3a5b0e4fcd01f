// For a `Pressable` that acts as soon as it is touched. Phones need nothing more.

export const actsAtOnce: object = {}
