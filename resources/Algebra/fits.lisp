; Fits: the letters of a formula get the values by which it comes nearest to points.
(in-package :maxima)

; x stands at 1, 2, 3 and so on where only values are given. Lists of two columns are no points, nor are longer rows.
(defun places-and-heights (points)
  (loop for p in (data points) for i from 1
        collect (cond ((not (is-list p)) (list i p)) ((= (length (cdr p)) 2) (cdr p)) (t (refuse "points")))))

; The least squares: of fractions exactly, of logarithms and roots as decimals. In a formula such as a x + b the letters get
; the values that fit. It may be written with a name, y = a x + b. One that holds a name of measured values comes as a list, too.
(define |Fit| (points functions x)
  (cond ((not (is-list functions)) (fitted-formula points (height-in functions) x))
        ((or (some 'is-list (cdr functions)) (remove (letter x) (variables-in functions)) (has-multiples (cdr functions) (letter x)))
         (refuse "functions" (from-maxima x)))
        (t (linear-fit points functions x))))
; As those that g x^2/2 comes to while g is a list of values.
(defun has-multiples (functions x)
  (loop for (f . others) on functions thereis (and (not (is-zero f)) (some (lambda (other) (freeof x (divided other f))) others))))
(defun height-in (formula) (if (is-call formula 'mequal) (caddr formula) formula))
(defun fitted-formula (points formula x)
  (when (has-e-beside-powers formula) (refuse "unknown-wrong" '|E|))
  (let* ((names (or (remove (letter x) (variables-in formula)) (refuse "letters" (from-maxima formula))))
         (slopes (mapcar (lambda (name) (slope-by name formula)) names)))
    (if (and (null (intersection names (variables-in (make-list-of slopes))))
             (is-zero (reduce (lambda (rest name) (maxima-substitute 0 name rest)) names :initial-value formula)))
        (linear-fit points (make-list-of slopes) x)
        (dolist (found (cdr (apply-head '|FindFit| (list points formula (make-list-of names) x))) formula)
          (setq formula (maxima-substitute (caddr found) (cadr found) formula))))))
; What is worth knowing about a derivative says nothing about the fit.
(defun slope-by (letter formula &aux (*notes* nil)) (derivative formula letter 1))
; All letters of the formula are sought, and the E of E x + b is none: only powers such as e^x have it.
(defun has-e-beside-powers (f)
  (cond ((atom f) (eq f '$%e))
        ((is-power-of-e f) (has-e-beside-powers (caddr f)))
        (t (some 'has-e-beside-powers (cdr f)))))
(defun as-fraction (value)
  (let ((number (and (not (is-rational value)) (real-at value))))
    (if number (progn (setq *has-decimals* t) (fraction-of number)) value)))
(defun linear-fit (points functions x)
  (let* ((all (places-and-heights points)) (basis (data functions)) (plain (if (variables-in points) 'identity 'as-fraction))
         (rows (mapcar (lambda (p) (mapcar (lambda (f) (funcall plain (maxima-substitute (car p) (letter x) f))) basis)) all))
         (right (with-one-denominator (mapcar (lambda (p) (funcall plain (cadr p))) all))))
    (flet ((sum-of-products (a b) (sum-of-all (mapcar 'times a b))))
      (let* ((columns (mapcar 'with-one-denominator (columns-of rows)))
             (normal (make-list-of (mapcar (lambda (a) (make-list-of (mapcar (lambda (b) (sum-of-products a b)) columns))) columns)))
             (factors (apply-head '|LinearSolve| (list normal (make-list-of (mapcar (lambda (a) (sum-of-products a right)) columns))))))
        (setq *rises* nil)
        (sum-of-all (mapcar 'times (cdr factors) basis))))))

; Any formula. Some of its letters are factors, which follow from the others as those of a straight line do. Each of the
; others is sought among numbers of all sizes, and then found by the steps of Gauss and Newton.
(define |FindFit| (points formula parameters x)
  (setq *has-decimals* t)
  (let* ((all (mapcar (lambda (p) (mapcar 'real-at p)) (places-and-heights points)))
         (starts (mapcar (lambda (p) (if (is-list p) (list (letter (cadr p)) (real-at (caddr p))) (list (letter p))))
                         (if (is-list parameters) (data parameters) (list parameters))))
         (open (remove-if 'cadr starts))
         (parts (with-growths-from (caar all) x (with-logarithms (make-list-of (cons (height-in formula) (mapcar 'car starts))) open) open))
         (formula (cadr parts))
         (slopes (mapcar (lambda (start) (cons (car start) (slope-by (car start) formula))) starts))
         (factors (factors-among slopes)) (others (set-difference (mapcar 'car starts) factors))
         (constant (reduce (lambda (f factor) (maxima-substitute 0 factor f)) factors :initial-value formula)))
    (need-no-others formula (cons (letter x) (mapcar 'car starts)))
    (let ((best (best-fit all x starts slopes factors others constant (variables-in (make-list-of (turns-in formula))))))
      (unless (and best (every 'is-finite (caddr best)) (notany 'is-nothing (fifth best))) (refuse "unsolved"))
      (at-values (append others factors) (append (cadr best) (caddr best))
        (lambda ()
          (make-list-of (loop for (letter) in starts for value in (cddr parts)
                              collect (solution-of letter (or (real-at value) (refuse "unsolved"))))))))))
; How far it misses the points, the values of the others and those of the factors.
(defun best-fit (all x starts slopes factors others constant turning)
  (labels ((column (points expression &optional otherwise)
             (with-value (x nil)
               (mapcar (lambda (p) (setf (get x 'point) (car p)) (or (real-at expression) otherwise (throw 'lost nil))) points)))
           (columns (points letters &optional otherwise)
             (mapcar (lambda (letter) (column points (cdr (assoc letter slopes)) otherwise)) letters))
           ; How far the best factors miss the points, and all that has led there.
           (try (points values)
             (catch 'lost
               (at-values others values
                 (lambda ()
                   (let* ((columns (columns points factors)) (fixed (column points constant)) (right (mapcar (lambda (p v) (- (cadr p) v)) points fixed))
                          (counts (and columns (or (and (leaves-digits fixed points) (counts-of columns right)) (throw 'lost nil)))) (errors (without columns counts right)))
                     (list (inner-product errors errors) values counts errors columns))))))
           (better (a b &optional (share 0.99d0)) (if (or (null b) (and a (< (car a) (* share (car b))))) a b))
           (nearest (points values)
             (fit-by-steps (lambda (values) (try points values))
                           (lambda (values counts) (at-values (append others factors) (append values counts) (lambda () (columns points others 0d0))))
                           values))
           (sought (points start sizes order)
             (let* ((values (loop for letter in others for k from 1 collect (or (cadr (assoc letter starts)) (* k start))))
                    (best (or (try points values) (list 1d308 values))))
               (flet ((moved (k value) (try points (let ((values (copy-list (cadr best)))) (setf (nth k values) value) values))))
                 (dolist (sizes sizes best)
                   (dolist (k order)
                     (unless (cadr (assoc (nth k others) starts)) (dolist (size sizes) (setq best (better (moved k size) best)))))
                   ; An angle needs no full turns.
                   (loop for k from 0 below (length others) do (setq best (better best (moved k (rem (nth k (cadr best)) (* 2 pi-number))))))
                   (setq best (or (nearest points (cadr best)) best)))))))
    (let* ((few (with-places-between (few-of all))) (span (span-of few)) (sizes (sizes-of-letters few)) (best nil)
           (order (loop for letter in others for k from 0 collect k)))
      (flet ((seek (start sizes)
               ; The width of a peak says nothing before its place is found, whichever of them is named first.
               (dolist (order (remove-duplicates (list order (reverse order)) :test 'equal))
                 (when order (setq best (better (sought few start sizes order) best))))))
        (seek (/ span) sizes)
        (seek (/ span 10) (reverse sizes))
        ; A resonance is missed by one that is too narrow, and nearer to a line.
        (unless (and best (< (car best) (* 0.01d0 (spread-of (mapcar 'cadr few))))) (seek (/ span 10) sizes)))
      ; Where the formula turns beside another of the points, or a letter has another sign, others may come nearer.
      (let ((points (if (< (length few) (length all)) few all)))
        (setq best (nearest points (cadr best)))
        (loop for letter in others for k from 0
              do (unless (or (null best) (cadr (assoc letter starts)))
                   (dolist (value (append (mapcar (lambda (share) (* share (nth k (cadr best)))) '(-2d0 -1d0 0.7d0 0.9d0 1.1d0 1.4d0))
                                          (and (member letter turning) (mapcar 'car points))))
                     (let ((values (copy-list (cadr best))))
                       (setf (nth k values) value)
                       (setq best (better (nearest points values) best 0.9999d0))))))
        (nearest all (cadr best))))))
; Beside 10^20 all heights are the same, and any formula would hit them.
(defun leaves-digits (values points)
  (<= (* 1d-10 (reduce 'max values :key 'abs)) (reduce 'max points :key (lambda (p) (abs (cadr p))))))
; From these values on, as long as each step comes nearer.
(defun fit-by-steps (try slopes-at values)
  (let ((best (funcall try values)) (damping 1d-3))
    (when best
      (dotimes (i 100 best)
        (destructuring-bind (size values counts errors columns) best
          (let* ((step (nearest-sum (append (funcall slopes-at values counts) columns) errors damping)) (next (and step (funcall try (mapcar '+ values step)))))
            (cond ((and next (<= (car next) size))
                   (setq best next damping (/ damping 5))
                   (when (every (lambda (a b) (<= (abs (- a b)) (* 1d-13 (abs a)))) (cadr next) values) (return best)))
                  ((or (> damping 1d12) (and next (< (- (car next) size) (* 1d-12 size)))) (return best))
                  (t (setq damping (* damping 5))))))))))

; The a of e^(a - b/(x + c)) is sought as e^a, which is a factor.
(defun with-logarithms (parts starts)
  (loop for (letter) in starts for f = (cadr parts) for slope = (slope-by letter f)
        for rate = (and (involves slope letter) (plain ($ratsimp (divided (slope-by letter slope) slope))))
        when (and rate (not (eql rate 0)) (real-at rate)) ; that of |x - a| has steps
          do (setq parts (maxima-substitute (divided (call-of '%log letter) rate) letter parts))
             (setf (cadr parts)
                   (plus (maxima-substitute 0 letter f) (times (difference letter 1) (divided (maxima-substitute 0 letter slope) rate)))))
  parts)
; A letter beside an exponential of x, as the b of K/(1 + b e^(-r x)), is sought as what both are at the first place: over years
; b itself is e^60, which no search comes to.
(defun with-growths-from (first x parts starts)
  (loop for (letter) in starts for growth = (growth-beside letter (cadr parts) x)
        when growth do (setq parts (maxima-substitute (divided letter (maxima-substitute first x growth)) letter parts)))
  parts)
(defun growth-beside (letter f x)
  (when (consp f)
    (or (and (is-call f 'mtimes) (member letter (cdr f))
             (find-if (lambda (g) (and (is-call g 'mexpt) (freeof letter g) (not (freeof x (caddr g))) (freeof x (derivative (caddr g) x 1))))
                      (cdr f)))
        (some (lambda (part) (growth-beside letter part x)) (cdr f)))))

; The letters in which the formula is a straight line, whatever the others are.
(defun factors-among (slopes)
  (let ((factors nil))
    (loop for (letter . slope) in slopes do (unless (intersection (cons letter factors) (variables-in slope)) (push letter factors)))
    factors))

(defun spread-of (heights)
  (let ((mean (/ (reduce '+ heights) (length heights)))) (reduce '+ (mapcar (lambda (height) (expt (- height mean) 2)) heights))))
(defun inner-product (a b) (let ((sum 0d0)) (loop for x in a for y in b do (incf sum (* x y))) sum))
(defun without (columns counts right)
  (loop for column in columns for count in counts
        do (setq right (loop for r in right for c in column collect (- r (* count c)))))
  right)
; A peak between the points has no height yet, while another one is sought.
(defun counts-of (columns right)
  (let* ((felt (remove-if 'is-nothing columns)) (counts (and felt (or (nearest-sum felt right) (return-from counts-of nil)))))
    (mapcar (lambda (column) (if (is-nothing column) 0d0 (pop counts))) columns)))
(defun is-nothing (column) (every 'zerop column))
; How often each column is taken so that they come as near as they can: the first, and the others without what they share with
; it. None counts for more because its numbers are large, or for nothing because they are as small as e^-500.
(defun nearest-sum (columns right &optional (damping 0))
  (labels ((counts (columns right)
             (when columns
               (let* ((first (car columns)) (size (inner-product first first)))
                 (when (< size 1d-24) (return-from nearest-sum nil))
                 (flet ((share (column) (/ (inner-product first column) size)))
                   (let* ((shares (mapcar #'share (cdr columns)))
                          (rest (mapcar (lambda (column share) (without (list first) (list share) column)) (cdr columns) shares))
                          (others (counts rest (without (list first) (list (share right)) right))))
                     (cons (- (share right) (inner-product shares others)) others)))))))
    (let* ((sizes (mapcar (lambda (column) (max 1d-300 (loop for value in column maximize (abs value)))) columns))
           (damped (loop for column in columns for size in sizes for i from 0
                         collect (append (loop for j from 0 below (length columns) collect (if (= i j) (sqrt damping) 0d0))
                                         (loop for value in column collect (/ value size))))))
      (mapcar '/ (counts damped (append (mapcar (constantly 0d0) columns) right)) sizes))))

; A search goes by few points: of many, by the highest and the lowest of each part. Between them a curve may not swing, so
; that there are points, too.
(defun few-of (points)
  (let* ((sorted (sort (copy-list points) '< :key 'car)) (size (ceiling (length points) 25)))
    (flet ((extreme (part is-beyond) (reduce (lambda (a b) (if (funcall is-beyond (cadr b) (cadr a)) b a)) part)))
      (if (< size 3) sorted
          (loop while sorted
                append (let ((part (loop repeat size while sorted collect (pop sorted)))) (list (extreme part '<) (extreme part '>))))))))
(defun with-places-between (points)
  (let ((*seed* 7))
    (loop for (a b) on points collect a
          when b collect (let ((share (next-random))) (list (+ (car a) (* share (- (car b) (car a)))) (+ (cadr a) (* share (- (cadr b) (cadr a)))))))))
(defun span-of (points)
  (let ((span (- (reduce 'max points :key 'car) (reduce 'min points :key 'car)))) (if (zerop span) 1d0 span)))
; Places, and waves that the points can show; then numbers of any size.
(defun sizes-of-letters (points)
  (list (append (mapcar 'car points)
                (loop for waves from 1 to 60 append (list (/ (* waves pi-number) (span-of points)) (/ waves 2 (span-of points)))))
        (loop for power from 0 to 24 for size = (expt 10d0 (/ power 2d0)) append (list size (/ size) (- size) (- (/ size))))))
