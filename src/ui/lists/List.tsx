// The long list of every screen: one odd record costs its own row.
import type { ReactNode, Ref } from 'react'
import { FlatList, type FlatListProps, type ListRenderItemInfo } from 'react-native'
import { ErrorBoundary } from '../faults/ErrorBoundary'
import { RowErrorBoundary } from '../faults/ErrorRow'

export type ListHandle<Item> = FlatList<Item>

interface ListProps<Item> extends FlatListProps<Item> {
  ref?: Ref<ListHandle<Item>>
  renderItem: (row: ListRenderItemInfo<Item>) => ReactNode
}

export function List<Item>({ renderItem, ...list }: ListProps<Item>) {
  // Rows side by side are pictures: words have no room there.
  const ItemBoundary = list.horizontal || list.numColumns ? ErrorBoundary : RowErrorBoundary
  return (
    <FlatList
      keyboardShouldPersistTaps="handled"
      {...list}
      renderItem={row => (
        <ItemBoundary>
          <Row row={row} draw={renderItem} />
        </ItemBoundary>
      )}
    />
  )
}

/** Within the boundary, so that it also holds what the list's owner reads of the record. */
function Row<Item>({ row, draw }: { row: ListRenderItemInfo<Item>; draw: ListProps<Item>['renderItem'] }) {
  return draw(row)
}
