// Placeholder for a document that is loading.
import { View } from 'react-native'
import { Skeleton, SkeletonText } from '@/ui/skeleton/Skeleton'
import { space } from '@/ui/theme/theme'

export function PageDocumentSkeleton() {
  return (
    <View style={{ gap: space.md, paddingTop: space.xs }}>
      <Skeleton width="32%" height={20} radius={6} />
      <Skeleton width="78%" height={28} />
      <SkeletonText lines={4} lineHeight={16} gap={10} />
      <View style={{ height: space.md }} />
      <Skeleton height={120} radius={16} />
      <View style={{ height: space.md }} />
      <SkeletonText lines={5} lineHeight={16} gap={10} />
    </View>
  )
}
