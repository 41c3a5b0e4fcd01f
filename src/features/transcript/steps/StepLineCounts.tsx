// Shows how many lines one or more steps have added and removed. For changes that git reports, use `ChangedLineCounts`.
import { AppText } from '@/ui/text/AppText'
import { tabularNums } from '@/ui/theme/theme'

interface LineCounts {
  additions?: number
  deletions?: number
}

export function StepLineCounts({ additions = 0, deletions = 0 }: LineCounts) {
  return (
    <>
      {additions > 0 && (
        <AppText variant="captionMedium" tone="success" style={tabularNums}>
          +{additions}
        </AppText>
      )}
      {deletions > 0 && (
        <AppText variant="captionMedium" tone="danger" style={tabularNums}>
          −{deletions}
        </AppText>
      )}
    </>
  )
}

export function sumLineCounts(steps: readonly LineCounts[]): Required<LineCounts> {
  return steps.reduce<Required<LineCounts>>(
    (sum, { additions = 0, deletions = 0 }) => ({
      additions: sum.additions + additions,
      deletions: sum.deletions + deletions,
    }),
    { additions: 0, deletions: 0 },
  )
}
