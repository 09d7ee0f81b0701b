// What both screens say on which a caregiver signs.

export const CAREGIVER_PAD_LABEL = 'Caregiver live signature';
export const LOADING_CAREGIVERS_TEXT = 'Loading the client’s caregivers…';
export const LOCATION_RECORDED_TEXT = 'This device’s location is recorded with your signature.';
