// Code with syntax colors. Must be rendered inside a `Text`.
import { Fragment } from 'react'
import { Text } from '@/ui/text/Text'
import { CodeShowingInvisibleCharacters } from './CodeShowingInvisibleCharacters'
import type { ColoredTextRun } from './codeFence'

export function ColoredCodeLines({ lines }: { lines: readonly (readonly ColoredTextRun[])[] }) {
  // biome-ignore-start lint/suspicious/noArrayIndexKey: lines and runs have no id
  return lines.map((line, i) => (
    <Fragment key={i}>
      {i > 0 && '\n'}
      {line.map(([text, color], j) => (
        <Text key={j} style={{ color }}>
          <CodeShowingInvisibleCharacters text={text} />
        </Text>
      ))}
    </Fragment>
  ))
  // biome-ignore-end lint/suspicious/noArrayIndexKey: as above
}
