// Code in its colours, to stand inside a text.
import { Fragment } from 'react'
import { Text } from '@/ui/text/Text'
import type { ColorRun } from './codeFence'
import { MarkedCode } from './MarkedCode'

export function ColoredLines({ lines }: { lines: readonly (readonly ColorRun[])[] }) {
  // biome-ignore-start lint/suspicious/noArrayIndexKey: lines and runs have no other name than their place
  return lines.map((line, i) => (
    <Fragment key={i}>
      {i > 0 && '\n'}
      {line.map(([text, color], j) => (
        <Text key={j} style={{ color }}>
          <MarkedCode text={text} />
        </Text>
      ))}
    </Fragment>
  ))
  // biome-ignore-end lint/suspicious/noArrayIndexKey: as above
}
