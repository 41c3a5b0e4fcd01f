// What agents write between the round brackets of a link beside plain addresses, as parts of patterns.

/** "src/app/(shop)/page.tsx" */
export const TARGET_WITH_BRACKETS = String.raw`[^\s()]*(?:\([^\s()]*\)[^\s()]*)+`

/** "/Users/me/My Shop/notes (1).md": a path, or its spaces would make any remark in brackets a link. */
export const PATH_WITH_SPACES = String.raw`(?:\.{0,2}\/|~\/|[A-Za-z]:[\\/]|file:)[^\n()"]*(?:\([^\n()"]*\)[^\n()"]*)*`
