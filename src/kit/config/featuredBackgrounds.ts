// The reading backgrounds that can be downloaded from the storage server. Paths are relative to its address.

export const featuredBackgrounds = Array.from({ length: 100 }, (_, index) => {
  const id = `official-background-${index + 1}`;
  return {
    id,
    number: index + 1,
    thumbnail: `/backgrounds/mobile-thumbnail/${id}.png`,
    picture: `/backgrounds/mobile/${id}.png`,
  };
});

export type FeaturedBackground = (typeof featuredBackgrounds)[number];
