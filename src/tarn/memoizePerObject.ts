// Caches one result per object. The desktop's records and lists are replaced, never modified, so the same object always
// has the same result. If the result also depends on something else, such as the language, return that from `context`.
export function memoizePerObject<Subject extends object, Result>(
  work: (subject: Subject) => Result,
  context: () => unknown = () => undefined,
): (subject: Subject) => Result {
  const results = new WeakMap<Subject, { result: Result; context: unknown }>()
  return subject => {
    const current = context()
    const cached = results.get(subject)
    if (cached && cached.context === current) return cached.result
    const result = work(subject)
    results.set(subject, { result, context: current })
    return result
  }
}
