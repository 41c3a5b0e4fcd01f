// Content of the charts and pages that agents show in sample chats, by visual id.
export const sampleChartsAndPagesById: ReadonlyMap<string, string> = new Map([
  [
    'tides-this-week',
    `high = Stat("Highest water", "4.2 m", "Thursday")
low = Stat("Lowest water", "0.6 m", "Monday")
days = Progress("Days measured", 5, 7)
now = Gauge("Water now, dm", 24, 50)
root = Column([Row([high, low]), days, now])`,
  ],
  ['harbour-map', '<!doctype html><title>Harbour</title><p>The map of the harbour.</p>'],
])
