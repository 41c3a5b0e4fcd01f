// The list component for all long lists. If a record is invalid, only its own row is replaced by an error.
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
  // Items next to each other are images, which have no room for an error message. If one fails, nothing is shown in its
  // place.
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

/** A component inside the error boundary, so that the boundary also catches errors in `renderItem`. */
function Row<Item>({ row, draw }: { row: ListRenderItemInfo<Item>; draw: ListProps<Item>['renderItem'] }) {
  return draw(row)
}
