/** Colours of the statistics card in one theme. The picture keeps them when the window's theme changes. */
export interface CardPalette {
  ground: string
  card: string
  cardEdge: string
  ink: string
  softInk: string
  /** Colours of the heat map's days, by their level of activity. */
  heat: readonly [string, string, string, string, string]
  future: string
  futureEdge: string
}

export const LIGHT_CARD: CardPalette = {
  ground: '#fafafa',
  card: '#ffffff',
  cardEdge: '#eaeaea',
  ink: '#18181b',
  softInk: '#8e8e93',
  heat: ['#f0f0f1', '#d5d6d8', '#a7a9ad', '#666a70', '#202123'],
  future: '#ffffff',
  futureEdge: '#dddfe1',
}

export const DARK_CARD: CardPalette = {
  ground: '#141416',
  card: '#1d1d20',
  cardEdge: 'rgba(255, 255, 255, 0.10)',
  ink: '#f4f4f5',
  softInk: '#858590',
  heat: ['#27272b', '#3f3f46', '#676771', '#a1a1aa', '#f4f4f5'],
  future: 'transparent',
  futureEdge: 'rgba(255, 255, 255, 0.14)',
}
