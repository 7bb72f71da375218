// The reading backgrounds that the storage host offers; the paths lie below its address.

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
