// Work that is done once for each object. Records and lists of the desktop are replaced, never changed, so that
// the same object always gives the same result, or does as long as `context` stays the same: the language, for
// texts.
export function memoizePerObject<Subject extends object, Result>(
  work: (subject: Subject) => Result,
  context: () => unknown = () => undefined,
): (subject: Subject) => Result {
  const results = new WeakMap<Subject, { result: Result; context: unknown }>()
  return subject => {
    const current = context()
    const known = results.get(subject)
    if (known && known.context === current) return known.result
    const result = work(subject)
    results.set(subject, { result, context: current })
    return result
  }
}
