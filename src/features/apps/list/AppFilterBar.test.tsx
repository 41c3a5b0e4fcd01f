// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { AppFilterBar } from './AppFilterBar'
import { type AppListFilters, defaultAppFilters } from './appFilters'

// Renders the filter bar into a detached host and clicks the official chip three times, feeding
// the filters that each click reports into the next render. It starts with the official filter and
// a shelf both set, a state that no chip press produces, since the chips clear one when they set
// the other.
test('the "Tarn Official" chip first returns from one category to all official plugins, then to all apps', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const host = document.createElement('div')
  const root = createRoot(host)
  let filters: AppListFilters = { ...defaultAppFilters('all'), officialOnly: true, shelf: 'productivity' }
  const tapOfficial = async () => {
    const onChange = (changed: AppListFilters) => {
      filters = changed
    }
    await act(async () =>
      root.render(
        <AppFilterBar filters={filters} onChange={onChange} shelves={['productivity']} hasOfficial />,
      ),
    )
    // Looked up again after each render, because a chip's key contains its selected state, so a
    // change mounts a new element.
    const chips = [...host.querySelectorAll<HTMLElement>('[role=button]')]
    await act(async () => chips.find(({ textContent }) => textContent === 'Tarn Official')?.click())
    return [filters.officialOnly, filters.shelf]
  }
  expect(await tapOfficial()).toEqual([true, null])
  expect(await tapOfficial()).toEqual([false, null])
  expect(await tapOfficial()).toEqual([true, null])
  await act(async () => root.unmount())
})
