// The long list of every screen: one odd record costs its own row.
import type { ReactNode, Ref } from 'react'
import { FlatList, type FlatListProps, type ListRenderItemInfo } from 'react-native'
import { Boundary } from '../faults/Boundary'
import { RowBoundary } from '../faults/FaultRow'

export type ListHandle<Item> = FlatList<Item>

interface ListProps<Item> extends FlatListProps<Item> {
  ref?: Ref<ListHandle<Item>>
  renderItem: (row: ListRenderItemInfo<Item>) => ReactNode
}

export function List<Item>({ renderItem, ...list }: ListProps<Item>) {
  // Rows side by side are pictures: words have no room there.
  const Around = list.horizontal || list.numColumns ? Boundary : RowBoundary
  return (
    <FlatList
      keyboardShouldPersistTaps="handled"
      {...list}
      renderItem={row => (
        <Around>
          <Row row={row} draw={renderItem} />
        </Around>
      )}
    />
  )
}

/** Within the boundary, so that it also holds what the list's owner reads of the record. */
function Row<Item>({ row, draw }: { row: ListRenderItemInfo<Item>; draw: ListProps<Item>['renderItem'] }) {
  return draw(row)
}
